import { resolve } from 'node:path'

export interface Settings {
  /** 0 takes any free port. */
  readonly port: number
  /** The names by which the service may be called; links in its answers are built on them. */
  readonly hosts: readonly string[]
  readonly dataFolder: string
  readonly appFolder: string
}

export function readSettings(environment: NodeJS.ProcessEnv): Settings {
  const root = resolve(import.meta.dirname, '../../..')
  return {
    port: Number(environment.QUAVELLA_PORT || 4400),
    hosts: ['localhost', '127.0.0.1'],
    dataFolder: resolve(root, environment.QUAVELLA_DATA || 'data'),
    appFolder: resolve(root, 'packages/studio/dist'),
  }
}
