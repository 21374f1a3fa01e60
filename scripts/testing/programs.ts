import { type SpawnOptions, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { onTestFinished } from 'vitest'

/** It goes after the test. */
export function makeFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'quavella-browser-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 10 }))
  return folder
}

/** After the test it is ended, with all that it has started. */
export function startProgram(name: string, args: readonly string[], options: SpawnOptions = {}) {
  const program = spawn(name, args, { stdio: 'ignore', ...options, detached: true })
  const ended = once(program, 'exit')
  onTestFinished(async () => {
    if (program.exitCode === null && program.signalCode === null)
      process.kill(-Number(program.pid), 'SIGKILL')
    await ended
  })
  return program
}

/** Waits for what a program says once it is ready. */
export async function readReply(stream: Readable, pattern: RegExp): Promise<string> {
  let said = ''
  return new Promise((resolve, reject) => {
    stream.on('data', (data) => {
      said += data
      const [, reply] = pattern.exec(said) ?? []
      if (reply) resolve(reply)
    })
    stream.on('close', () => reject(new Error(`The program has ended: ${said}`)))
  })
}
