import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { Worker } from 'node:worker_threads'
import type { Database } from '../storage/Database.ts'

interface Work {
  /** What comes of it, for the log. */
  readonly result: string
  /** The module that does it for one project. */
  readonly script: URL
  /** How many projects may have their turn at once, each of another owner: some songs take very long. */
  readonly most: number
  /** Milliseconds that a turn may take. */
  readonly longest: number
  /** As many of these turns are kept for work that is urgent. */
  readonly kept?: number
}

/** More comes first: nobody has missed the result, it is missing where somebody looks, somebody waits for it. */
export const urgency = { none: 0, missed: 1, awaited: 2 }

interface Order {
  readonly ownerId: number
  /** That of the last journal entry when it was asked for. */
  readonly number: number
  readonly how: number
}

interface Turn {
  readonly ownerId: number
  readonly child: ChildProcess
}

/**
 * Makes something of projects, a few at a time. What people have put into one may take all the time and memory there is,
 * so each has a process of its own, which can be ended whatever it is doing.
 */
export class ProjectWorkers {
  readonly #database: Database
  readonly #dataFolder: string
  readonly #work: Work
  readonly #waiting = new Map<string, Order>()
  readonly #turns = new Map<string, Turn>()
  /** Projects that took too much time or memory, with the number at which they did: it would be the same again. */
  readonly #tooMuch = new Map<string, number>()
  /** Who waits for the end of a project's turn. */
  readonly #ends = new Map<string, PromiseWithResolvers<void>>()
  #isClosed = false

  constructor(database: Database, dataFolder: string, work: Work) {
    this.#database = database
    this.#dataFolder = dataFolder
    this.#work = work
  }

  /** What is edited until the project's turn comes is in the result. */
  request(projectId: string, how = urgency.none) {
    const project = this.#database.get<Omit<Order, 'how'>>(
      `SELECT owner_id AS ownerId, (SELECT max(number) FROM journal WHERE project_id = ?1) AS number
        FROM projects WHERE id = ?1`,
      projectId,
    )
    if (!project || this.#tooMuch.get(projectId) === project.number) return this.#end(projectId)
    const waiting = this.#waiting.get(projectId)
    this.#waiting.set(projectId, { ...project, how: Math.max(how, waiting?.how ?? how) })
    this.#startNext()
  }

  /** Done when the project has had a turn. */
  make(projectId: string): Promise<void> {
    const end = this.#ends.get(projectId) ?? Promise.withResolvers<void>()
    this.#ends.set(projectId, end)
    this.request(projectId, urgency.awaited)
    return end.promise
  }

  /** Answers whether the project is at work; if it still waits, it does so no less urgently from now on. */
  hasten(projectId: string, how: number): boolean {
    if (this.#waiting.has(projectId)) this.request(projectId, how)
    return this.isAtWork(projectId)
  }

  isAtWork(projectId: string): boolean {
    return this.#waiting.has(projectId) || this.#turns.has(projectId)
  }

  /** Drops what waits; the next request for it makes up for that. */
  async close() {
    this.#isClosed = true
    this.#waiting.clear()
    await Promise.all(
      Array.from(this.#turns.values(), ({ child }) => {
        child.kill('SIGKILL')
        return once(child, 'close')
      }),
    )
    for (const projectId of this.#ends.keys()) this.#end(projectId)
  }

  #end(projectId: string) {
    this.#ends.get(projectId)?.resolve()
    this.#ends.delete(projectId)
  }

  #startNext() {
    const { most, kept = 0 } = this.#work
    const owners = new Set(Array.from(this.#turns.values(), ({ ownerId }) => ownerId))
    const ready = [...this.#waiting].filter(([, { ownerId }]) => !owners.has(ownerId))
    const [next] = ready.sort(([, one], [, other]) => other.how - one.how)
    if (!next) return
    const [projectId, order] = next
    if (this.#turns.size >= (order.how > urgency.none ? most : Math.max(1, most - kept))) return
    this.#waiting.delete(projectId)
    this.#start(projectId, order)
    this.#startNext()
  }

  #start(projectId: string, { ownerId, number }: Order) {
    const { result, script, longest } = this.#work
    const child = spawn(process.execPath, [fileURLToPath(script), this.#dataFolder, projectId], {
      // What the app would log of each odd edit is not read.
      stdio: ['ignore', 'ignore', 'pipe'],
      timeout: longest,
      killSignal: 'SIGKILL',
    })
    this.#turns.set(projectId, { ownerId, child })
    let errors = ''
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      errors += text
    })
    child
      .on('error', ({ message }) => {
        errors += message
      })
      .on('close', (code, signal) => {
        if (signal) {
          errors = 'it took too much time or memory'
          this.#tooMuch.set(projectId, number)
          if (this.#waiting.get(projectId)?.number === number) this.#waiting.delete(projectId)
        }
        if (code !== 0 && !this.#isClosed) {
          console.error(
            `The ${result} of project ${projectId} failed: ${errors.replaceAll(/\s*\n\s*/g, ' ')}`,
          )
        }
        this.#turns.delete(projectId)
        this.#end(projectId)
        this.#startNext()
      })
  }
}

interface ProjectTask {
  readonly dataFolder: string
  readonly projectId: string
}

/** Ends this process when the service has gone, which it would not notice by itself while it is at work. */
const watch = `setInterval(() => {
  try {
    process.kill(${process.ppid}, 0)
  } catch {
    process.kill(process.pid, 'SIGKILL')
  }
}, 1000)`

/** What a process was started for. */
export function readTask(): ProjectTask {
  new Worker(watch, { eval: true }).unref()
  const [dataFolder = '', projectId = ''] = process.argv.slice(2)
  return { dataFolder, projectId }
}
