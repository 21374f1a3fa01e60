import { ignored } from '@quavella/qutils/promises'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import type { ErrorEvent } from './ErrorEvent.ts'

interface Breadcrumb {
  /** In seconds since the epoch. */
  readonly timestamp: number
  readonly type: string
  readonly category: string
  readonly message: string
}

const breadcrumbLimit = 100
const now = () => Date.now() / 1000

/** An outside service that collects errors, if the settings name one. It is told what stands in the events, and no more. */
export class SentryService {
  /** Address and key of the project there: `https://key@host/1`. */
  dsn: string | undefined
  private userId = ''
  private breadcrumbs: readonly Breadcrumb[] = []

  /** Empty while nobody is signed in. */
  setUserIdentifier(userId: string): void {
    this.userId = userId
  }

  addBreadcrumb(message: string): void {
    const breadcrumb = { timestamp: now(), type: 'navigation', category: 'navigation', message }
    this.breadcrumbs = [...this.breadcrumbs, breadcrumb].slice(-breadcrumbLimit)
  }

  send({ type, title, text, ...event }: ErrorEvent): void {
    if (!this.dsn) return
    const { origin, username, pathname } = new URL(this.dsn)
    const id = createUuid().replaceAll('-', '')
    const body = {
      ...event,
      event_id: id,
      timestamp: now(),
      platform: 'javascript',
      ...(type === undefined ? { message: title } : { exception: { values: [{ type, value: title }] } }),
      extra: { text },
      breadcrumbs: { values: this.breadcrumbs },
      ...(this.userId && { user: { id: this.userId } }),
    }
    const envelope = [{ event_id: id }, { type: 'event' }, body]
      .map((part) => JSON.stringify(part))
      .join('\n')
    const url = `${origin}/api${pathname}/envelope/?sentry_key=${username}&sentry_version=7`
    void ignored(fetch(url, { method: 'POST', body: envelope, credentials: 'omit', keepalive: true }))
  }
}
