/*
 * Starts the service as a child process on a temporary folder and opens the same database from the
 * test's side as well. Tests can thus add users and read journals directly, whether the child is
 * running or has been killed, while requests go over HTTP and need a finished start. The port and
 * the folder survive a kill, so the next start continues with both. Closing ends the child and
 * deletes the folder, after which the object is of no more use.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { csrfHeader } from '@quavella/qv_api_client/contract/account'
import { sessionCookie } from '@quavella/qv_api_client/contract/cookies'
import type { Entry, NewEntry } from '@quavella/qv_api_client/contract/journal'
import { journalCalls } from '@quavella/qv_api_client/contract/journal'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { Accounts } from '../accounts/Accounts.ts'
import { authTokenOf, Sessions } from '../accounts/Sessions.ts'
import { Journal } from '../journal/Journal.ts'
import { type Snapshot, Snapshots } from '../journal/Snapshots.ts'
import { Projects } from '../projects/Projects.ts'
import { Database } from '../storage/Database.ts'
import type { Recording } from './Recording.ts'

/** The service as a process of its own, which may be killed and started again on the same data. */
export class TestProcess {
  readonly #options: readonly string[]
  /**
   * Initializers run from top to bottom: the database needs the folder, and the projects need the
   * database.
   */
  readonly folder = mkdtempSync(join(tmpdir(), 'quavella-'))
  readonly #database = new Database(this.folder)
  readonly projects = new Projects(this.#database)
  #process: ChildProcess | undefined
  /** Any free one at first, then always the same. */
  #port = '0'
  /** Milliseconds that the latest start took: many on a busy machine. */
  startTime = 0

  /** The options are those of Node. */
  constructor(...options: readonly string[]) {
    this.#options = options
  }

  async start() {
    const start = performance.now()
    // The options stand before the script's path, because Node would hand those after it to the
    // script.
    const child = spawn(process.execPath, [...this.#options, join(import.meta.dirname, '../main/main.ts')], {
      env: { ...process.env, QUAVELLA_PORT: this.#port, QUAVELLA_DATA: this.folder },
      stdio: ['ignore', 'pipe', 'inherit'],
    })
    this.#process = child
    // The reader stays attached after the first line and keeps emptying the pipe, which could
    // otherwise fill up and stall the child.
    const lines = createInterface({ input: child.stdout })
    const [line] = (await once(lines, 'line')) as [string]
    // The first line printed must name the port: "port 40123" gives "40123", which the next start
    // passes on, so clients that know the address find the service again.
    this.#port = /port (\d+)/.exec(line)?.[1] ?? ''
    this.startTime = performance.now() - start
  }

  /** What it keeps of a project. */
  record(projectId: string): Pick<Recording, 'entries' | 'snapshots'> {
    const [journal, kept] = [new Journal(this.#database), new Snapshots(this.#database)]
    // Read once, so that entries and snapshots are both taken up to the same number even if the
    // service adds more meanwhile.
    const last = journal.highestNumber(projectId)
    const snapshots: Snapshot[] = []
    for (let number = last; ; ) {
      const snapshot = kept.newestToOpen(projectId, number)
      if (!snapshot) return { entries: [...journal.read(projectId, 1, last)], snapshots }
      snapshots.push(snapshot)
      // Going one below the snapshot just found keeps it from being found again. With 30 entries
      // and snapshots at 25 and 10, the limits are 30, 24 and 9, and the list runs from newest to
      // oldest.
      number = snapshot.number - 1
    }
  }

  /**
   * 0 until the first start has read its line.
   */
  get port(): number {
    return Number(this.#port)
  }

  /** At once, whatever it is doing. */
  async kill() {
    // False when the process has already ended; its exit event would then be past, and waiting for
    // it would never finish.
    if (!this.#process?.kill('SIGKILL')) return
    await once(this.#process, 'exit')
  }

  async close() {
    // The child goes first, since it works in the folder that is deleted below.
    await this.kill()
    this.#database.close()
    // What works on a song ends a moment after the service.
    rmSync(this.folder, { recursive: true, maxRetries: 10 })
  }

  /** A new user with an open session. */
  async signIn(name: string) {
    const email = `${name}@example.org`
    const user = new Accounts(this.#database).add({ email, country: 'SE', birthDate: '2000-01-01' })
    if (!user) throw new Error(`There is already a user "${name}"`)
    const session = new Sessions(this.#database).start(user)
    const cookies = new Map([[sessionCookie, `userId=${user.id}&s=${session.secret}`]])
    const authToken = authTokenOf(session)
    const headers = {
      cookie: `${sessionCookie}=${cookies.get(sessionCookie)}`,
      [csrfHeader]: authToken,
      'content-type': 'application/json',
    }
    // Looks up the port at each call, so it still works after a kill and a new start. A body makes
    // it a POST, and any status outside 200 to 299 throws.
    const request = async (path: string, body?: object) => {
      const method = body ? 'POST' : 'GET'
      const sent = body ? JSON.stringify(body) : null
      const response = await fetch(`http://localhost:${this.#port}${path}`, { method, headers, body: sent })
      if (!response.ok) throw new Error(`${path} was answered with ${response.status}`)
      return response.json()
    }
    const save = (
      projectId: string,
      edits: readonly Pick<NewEntry, 'clientUuid' | 'opData'>[],
    ): Promise<Entry[]> => {
      // The fixed fields come after the spread, so they win over fields of the same name in an
      // edit.
      const entries = edits.map(
        (edit): NewEntry => ({ ...edit, projectId, sequenceNo: 0, name: 'Edit', externalUserId: user.id }),
      )
      const path = pathTo(journalCalls.save.path, { projectId })
      return request(path, { connectionKey: '', entries, publish: false })
    }
    return { user, cookies, authToken, request, save }
  }
}
