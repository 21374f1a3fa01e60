import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { HttpClient } from '@quavella/qapirequest/HttpClient'
import { Origins } from '@quavella/qapirequest/Origins'
import { clientOf, TestStudio } from '@quavella/service/testing/TestStudio'

/** The service on a port of its own, for tests of what the app asks of it. */
export class AppService extends TestStudio {
  /** Points the app at it. */
  async start(): Promise<void> {
    Origins.web = await this.service.listen({ port: 0, host: 'localhost' })
    Origins.static = `${Origins.web}/static`
  }

  /** The request client of somebody new, who is signed in. */
  async clientOf(name: string): Promise<HttpClient> {
    return clientOf(await this.signIn(name))
  }

  /** What the service wrote into one of its logs, oldest first. */
  readLog(name: 'errors' | 'events'): Record<string, unknown>[] {
    const lines = readFileSync(join(this.folder, `${name}.log`), 'utf8')
      .trim()
      .split('\n')
    return lines.map((line) => JSON.parse(line))
  }
}
