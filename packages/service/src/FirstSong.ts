/*
 * Puts a complete song among a user's projects: the project, its journal, a finished mix, and the
 * notes and recordings it refers to. The song is read and its version computed once for each
 * instance, so that give only has to write. All that give stores hangs on one new project id, and
 * the mix also on the journal number reached by then, so the journal must be filled before the mix
 * is registered.
 */
import { createHash, randomBytes } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { toUrlSafeUuid } from '@quavella/qutils/uuidfunctions'
import type { User } from './accounts/User.ts'
import { readSong, type SeedSong, songFolder } from './catalogue/Seed.ts'
import { Contents } from './content/Contents.ts'
import { StoredFiles } from './content/StoredFiles.ts'
import { Uploads } from './content/Uploads.ts'
import { Journal } from './journal/Journal.ts'
import { Mixes } from './mixes/Mixes.ts'
import { Projects } from './projects/Projects.ts'
import type { Database } from './storage/Database.ts'

/** The little song that newcomers find among their projects, to play with and to change. */
export class FirstSong {
  readonly #projects: Projects
  readonly #journal: Journal
  readonly #files: StoredFiles
  readonly #contents: Contents
  readonly #mixes: Mixes
  readonly #song = readSong()
  /**
   * Fields are set from top to bottom, so this has to stay below #song. It reads the mix and every
   * recording, which is why it happens here and not for each user.
   */
  readonly #version = findVersion(this.#song)

  constructor(database: Database, dataFolder: string) {
    this.#projects = new Projects(database)
    this.#journal = new Journal(database)
    this.#files = new StoredFiles(join(dataFolder, 'files'))
    // Contents and uploads work on the same StoredFiles as give, which takes its file ids from it.
    this.#contents = new Contents(database, this.#files, new Uploads(database, this.#files))
    this.#mixes = new Mixes(database, dataFolder)
  }

  /** A part of the transaction that makes the user. */
  give(user: User) {
    // Nothing here awaits, so all of it is done before the surrounding transaction goes on.
    const { title, commands, notes, recordings, mixDuration } = this.#song
    // 16 random bytes become 22 characters that can stand in a URL.
    const projectId = randomBytes(16).toString('base64url')
    this.#projects.create(projectId, title, user)
    // Every project begins with an empty entry; what follows is worth a mix.
    this.#journal.begin(projectId, user, '[]', JSON.stringify(commands))
    // Asked for instead of assumed, so that the mix belongs to the last entry, the one that holds
    // the commands.
    const number = this.#journal.highestNumber(projectId)
    this.#mixes.begin(projectId, number, this.#version)
    // Number and version must be those that begin was given a line earlier.
    this.#mixes.bring(projectId, { number, files: this.#version, duration: mixDuration }, mixPath)
    for (const [id, written] of Object.entries(notes)) {
      const content = { projectId, kind: 'notes', reference: toUrlSafeUuid(id) } as const
      // Notes are written out as JSON under a new file id, whereas recordings are copied from the
      // song folder.
      this.#contents.keep(content, this.#files.createId(), JSON.stringify(written))
    }
    for (const id of recordings) {
      const content = { projectId, kind: 'track', reference: toUrlSafeUuid(id) } as const
      this.#contents.keep(content, this.#files.copyInNow(recordingPath(id)), null)
    }
  }
}

const mixPath = join(songFolder, 'mix.mp3')

const recordingPath = (id: string) => join(songFolder, `${id}.ogg`)

/** Tells songs apart that newcomers were given at different times. */
function findVersion(song: SeedSong): string {
  // Covers the song's data and the bytes of the mix and of each recording, so replacing a sound
  // file under the same name gives a new version too.
  const hash = createHash('sha256').update(JSON.stringify(song))
  for (const path of [mixPath, ...song.recordings.map(recordingPath)]) hash.update(readFileSync(path))
  return hash.digest('hex')
}
