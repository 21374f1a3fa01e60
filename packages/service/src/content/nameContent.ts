import { object, text } from '@quavella/qutils/codecs'
import type { JsonObject } from '@quavella/qutils/json'
import { fromUrlSafeUuid } from '@quavella/qutils/uuidfunctions'
import type { Database } from '../storage/Database.ts'

/**
 * Writes into a stored project under which id the service has each piece of content. The journal says so a little
 * later, or never when whoever sent the content has gone.
 */
export function nameContent(database: Database, projectId: string, stored: JsonObject): JsonObject {
  const rows = database.all<{ id: string; reference: string }>(
    'SELECT id, reference FROM contents WHERE project_id = ?',
    projectId,
  )
  const ids = new Map(rows.map(({ id, reference }) => [fromUrlSafeUuid(reference) ?? reference, id]))
  const datas = Object.entries(object.read(stored.datas)).map(([key, json]) => {
    const data = object.read(json)
    const id = ids.get(text.read(data.client_id))
    return [key, id === undefined ? data : { ...data, server_id: id }]
  })
  return { ...stored, datas: Object.fromEntries(datas) }
}
