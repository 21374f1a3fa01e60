import { deflateRawSync, inflateRawSync } from 'node:zlib'
import { ServiceError } from '../requests/ServiceError.ts'
import type { Database } from '../storage/Database.ts'
import type { StoredFiles } from './StoredFiles.ts'
import type { Uploads } from './Uploads.ts'

export type ContentKind = 'track' | 'stem' | 'notes' | 'transcript'

/** Registered content of a project; a file unless it has a text. */
export interface Content {
  readonly id: string
  readonly text: string | null
}

interface NewContent {
  readonly projectId: string
  readonly kind: ContentKind
  /** The id that it has in the journal, or the name of its upload. The project has no second one with it. */
  readonly reference: string
}

/** Each edit of notes makes a new text of all in their region, so texts are packed. */
interface Row extends Content {
  readonly packed: Uint8Array | null
}

const describe = ({ id, text, packed }: Row): Content => ({
  id,
  text: packed ? inflateRawSync(packed).toString() : text,
})

/** What projects refer to: recordings, notes, transcripts. */
export class Contents {
  readonly #database: Database
  readonly #files: StoredFiles
  readonly #uploads: Uploads

  constructor(database: Database, files: StoredFiles, uploads: Uploads) {
    this.#database = database
    this.#files = files
    this.#uploads = uploads
  }

  has(id: string): boolean {
    return this.#database.get('SELECT 1 FROM contents WHERE id = ?', id) !== undefined
  }

  find(projectId: string, id: string): Content | undefined {
    const row = this.#database.get<Row>(
      'SELECT id, text, packed FROM contents WHERE project_id = ? AND id = ?',
      projectId,
      id,
    )
    return row && describe(row)
  }

  findByReference(projectId: string, reference: string): Content | undefined {
    const row = this.#database.get<Row>(
      'SELECT id, text, packed FROM contents WHERE project_id = ? AND reference = ?',
      projectId,
      reference,
    )
    return row && describe(row)
  }

  /** Takes over the last complete upload of this name. Gives the id, the same one each time. */
  takeUpload(content: NewContent, userId: number, name: string): Promise<string> {
    return this.#keepOnce(content, () => {
      const upload = this.#uploads.findComplete(userId, name)
      if (!upload) throw new ServiceError('BadRequestException', 'There is no complete upload of this name.')
      this.#uploads.forget(upload.id)
      return this.keep(content, upload.id, null)
    })
  }

  /** Gives the id, the same one each time. */
  keepText(content: NewContent, text: string): Promise<string> {
    return this.#keepOnce(content, () => this.keep(content, this.#files.createId(), text))
  }

  /** Keeps a stored file as content. Gives the id, which is that of an earlier file if the project has one. */
  keepFile(content: NewContent, fileId: string): Promise<string> {
    return this.#keepOnce(content, () => this.keep(content, fileId, null))
  }

  #keepOnce({ projectId, reference }: NewContent, keep: () => string): Promise<string> {
    return this.#database.transactionWithOthers(
      () => this.findByReference(projectId, reference)?.id ?? keep(),
    )
  }

  /** Keeps what the project lacks: a text, or the stored file with this id. */
  keep({ projectId, kind, reference }: NewContent, id: string, text: string | null): string {
    this.#database.run(
      'INSERT INTO contents (id, project_id, kind, reference, packed, created) VALUES (?, ?, ?, ?, ?, ?)',
      id,
      projectId,
      kind,
      reference,
      text === null ? null : deflateRawSync(text),
      Date.now(),
    )
    return id
  }
}
