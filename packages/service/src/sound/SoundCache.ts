import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, rmSync, statSync } from 'node:fs'
import { rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Order, SoundWorkers } from './SoundWorkers.ts'
import type { SoundTasks } from './soundTasks.ts'

/** Tells when somebody has gone away who was waiting. */
interface Waiter {
  once(event: 'close', listener: () => void): unknown
}

interface Making {
  readonly sound: Promise<void>
  readonly waiters: Set<Waiter>
}

/** Sounds that were made once, under names that follow from what they were made of. The oldest make room. */
export class SoundCache {
  readonly folder: string
  readonly #workers: SoundWorkers
  readonly #limit: number
  /** In bytes, those used last behind the others. */
  readonly #sizes = new Map<string, number>()
  readonly #making = new Map<string, Making>()
  readonly #version: number
  #total = 0

  constructor(folder: string, workers: SoundWorkers, limit: number, version = findVersion()) {
    this.folder = folder
    this.#workers = workers
    this.#limit = limit
    this.#version = version
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    const files = readdirSync(folder).map((name) => ({ name, ...statSync(join(folder, name)) }))
    for (const { name, size } of files.sort((one, other) => one.mtimeMs - other.mtimeMs)) {
      // A killed process leaves its drafts behind.
      if (name.endsWith('.ogg')) this.#keep(name, size)
      else rmSync(join(folder, name))
    }
  }

  /** Sounds are about to be asked for. */
  prepare() {
    this.#workers.warmUp()
  }

  /** Gives the name of the file. All who ask for a sound that is being made wait together. */
  async get<Name extends keyof SoundTasks>(
    name: Name,
    task: Order<Name>['task'],
    waiter: Waiter,
  ): Promise<string> {
    const file = `${createHash('sha256')
      .update(`${this.#version} ${name} ${JSON.stringify(task)}`)
      .digest('hex')}.ogg`
    const size = this.#sizes.get(file)
    if (size !== undefined) this.#keep(file, size)
    else {
      const making = this.#making.get(file) ?? this.#start(file, name, task, waiter)
      making.waiters.add(waiter)
      waiter.once('close', () => making.waiters.delete(waiter))
      await making.sound
    }
    return file
  }

  #start<Name extends keyof SoundTasks>(
    file: string,
    name: Name,
    task: Order<Name>['task'],
    waiter: Waiter,
  ): Making {
    const path = join(this.folder, file)
    const waiters = new Set([waiter])
    const make = async () => {
      try {
        await this.#workers.make({ name, task, path }, () => waiters.size > 0)
        this.#keep(file, (await stat(path)).size)
      } finally {
        this.#making.delete(file)
      }
    }
    const making = { sound: make(), waiters }
    this.#making.set(file, making)
    return making
  }

  #keep(file: string, size: number) {
    this.#total += size - (this.#sizes.get(file) ?? 0)
    this.#sizes.delete(file)
    this.#sizes.set(file, size)
    for (const [oldest, freed] of this.#sizes) {
      if (this.#total <= this.#limit || oldest === file) return
      this.#sizes.delete(oldest)
      this.#total -= freed
      rm(join(this.folder, oldest), { force: true }).catch(() => {})
    }
  }
}

/** A sound is made anew once the code that makes sounds has changed. */
function findVersion(): number {
  const folders = ['@quavella/engine/runtime/Engine', '@quavella/korvane_audio_api/EngineHost'].map((file) =>
    dirname(dirname(fileURLToPath(import.meta.resolve(file)))),
  )
  const times = [import.meta.dirname, ...folders].flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map(
      (name) => statSync(join(folder, name)).mtimeMs,
    ),
  )
  return Math.max(...times)
}
