/*
 * Binds a name and an optional scope to the shared log. The methods for single levels go through
 * `log`, which adds both and hands the message to `Log`, where the level is checked and the line
 * is masked and written.
 */
import { Log, LogLevel } from './Log.ts'

/** Writes under one name; its scope decides from which level on. */
export class Logger {
  readonly name: string
  readonly scope: string | undefined

  constructor(name: string, { scope }: { scope?: string } = {}) {
    this.name = name
    this.scope = scope
  }

  debug(message: string): void {
    this.log(LogLevel.debug, message)
  }

  info(message: string): void {
    this.log(LogLevel.info, message)
  }

  warn(message: string, error?: unknown): void {
    this.log(LogLevel.warn, message, error)
  }

  error(message: string, error?: unknown): void {
    this.log(LogLevel.error, message, error)
  }

  log(level: LogLevel, message: string, error?: unknown): void {
    Log.log(level, this.name, message, error, this.scope)
  }
}
