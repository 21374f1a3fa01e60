import { object, optional, text } from '@quavella/qutils/codecs'
import type { JsonObject } from '@quavella/qutils/json'
import { fromUrlSafeUuid } from '@quavella/qutils/uuidfunctions'
import type { Database } from '../storage/Database.ts'

/** Under which ids the service has the project's content, by those that the journal gives it. */
export function contentIds(database: Database, projectId: string): ReadonlyMap<string, string> {
  const rows = database.all<{ id: string; reference: string }>(
    'SELECT id, reference FROM contents WHERE project_id = ?',
    projectId,
  )
  return new Map(rows.map(({ id, reference }) => [fromUrlSafeUuid(reference) ?? reference, id]))
}

/**
 * Writes into a stored project under which id the service has each piece of content. The journal says so a little
 * later, or never when whoever sent the content has gone.
 */
export function nameContent(database: Database, projectId: string, stored: JsonObject): JsonObject {
  const ids = contentIds(database, projectId)
  const datas = Object.entries(object.read(stored.datas)).map(([key, json]) => {
    const data = object.read(json)
    const id = ids.get(optional(text).read(data.client_id) ?? key)
    return [key, id === undefined ? data : { ...data, server_id: id }]
  })
  return { ...stored, datas: Object.fromEntries(datas) }
}
