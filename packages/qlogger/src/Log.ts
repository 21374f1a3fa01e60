import { describeError, describeStack } from './describeError.ts'
import { maskSecrets } from './maskSecrets.ts'

/** `none` lies above every message: a scope set to it stays silent. */
export const LogLevel = { debug: 0, info: 1, warn: 2, error: 3, none: 4 } as const
export type LogLevel = (typeof LogLevel)[keyof typeof LogLevel]

const levelNames = ['DEBUG', 'INFO ', 'WARN ', 'ERROR', '']
const historyLength = 10

/** The one place through which all log lines of a thread pass. Its operations may be handed on as functions. */
export const Log = {
  /** The lowest level written for messages without a scope, or whose scope has no level of its own. */
  level: LogLevel.debug as LogLevel,
  scopeLevels: new Map<string, LogLevel>(),
  /** The last lines written, oldest first. */
  history: [] as string[],

  log(level: LogLevel, name: string, message: string, error?: unknown, scope?: string): void {
    const lowest = (scope === undefined ? undefined : Log.scopeLevels.get(scope)) ?? Log.level
    if (level < lowest) return
    const line = maskSecrets(formatLine(level, name, message, error))
    console.log(line)
    Log.history.push(line)
    if (Log.history.length > historyLength) Log.history.shift()
  },

  debug(message: string, error?: unknown, scope?: string): void {
    Log.log(LogLevel.debug, '', message, error, scope)
  },

  warn(message: string, error?: unknown, scope?: string): void {
    Log.log(LogLevel.warn, '', message, error, scope)
  },

  error(message: string, error?: unknown, scope?: string): void {
    Log.log(LogLevel.error, '', message, error, scope)
  },
}

function formatLine(level: LogLevel, name: string, message: string, error: unknown): string {
  const line = `${formatTime(new Date())} ${levelNames[level]}  ${name && `${name} `}${message}`
  if (error !== undefined) return `${line} ${describeError(error)}`
  return level === LogLevel.error ? `${line} ${describeStack(new Error().stack)}` : line
}

const formatTime = (time: Date): string =>
  [time.getHours(), time.getMinutes(), time.getSeconds()]
    .map((part) => String(part).padStart(2, '0'))
    .join(':')
