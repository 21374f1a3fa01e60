import { day } from '@quavella/qutils/durations'
import type { StemProject } from '@quavella/qv_api_client/contract/content'
import type { Database } from '../storage/Database.ts'

/** Which audio stands in for the tracks of a project on devices that lack one of their effects. */
export class StemProjects {
  readonly #database: Database

  constructor(database: Database) {
    this.#database = database
  }

  find(projectId: string, version: number): StemProject | undefined {
    const row = this.#database.get<{ stems: string }>(
      'SELECT stems FROM stem_projects WHERE project_id = ? AND version = ?',
      projectId,
      version,
    )
    return row && { id: projectId, version, stems: JSON.parse(row.stems) }
  }

  /**
   * Gives up earlier stems, whatever their version, and their audio, but for young one, which somebody may be about to
   * name.
   */
  replace({ id, version, stems }: StemProject) {
    this.#database.transaction(() => {
      this.#database.run('DELETE FROM stem_projects WHERE project_id = ?', id)
      this.#database.run(
        'INSERT INTO stem_projects (project_id, version, stems) VALUES (?, ?, ?)',
        id,
        version,
        JSON.stringify(stems),
      )
      this.#database.run(
        `DELETE FROM contents WHERE project_id = ?1 AND kind = 'stem' AND created < ?2 AND id NOT IN (
          SELECT stem.value ->> 'blobId' FROM stem_projects, json_each(stems) AS stem WHERE project_id = ?1
        )`,
        id,
        Date.now() - day,
      )
    })
  }
}
