import type { Values } from '@quavella/qutils/codecs'
import type { appServiceCalls, Flags } from '@quavella/qv_api_client/contract/appServices'
import type { User } from '../accounts/User.ts'
import type { Database } from '../storage/Database.ts'

type PushSubscription = Values<typeof appServiceCalls.createPushSubscription.fields>

/** Flags and the devices that want to be notified. */
export class AppServices {
  readonly #database: Database

  constructor(database: Database) {
    this.#database = database
  }

  flags(): Flags {
    const rows = this.#database.all<{ name: string; enabled: number }>('SELECT name, enabled FROM flags')
    return Object.fromEntries(rows.map(({ name, enabled }) => [name, { enabled: enabled === 1 }])) as Flags
  }

  /** Whether there is such a flag. */
  setFlag(name: string, enabled: boolean): boolean {
    return (
      this.#database.run('UPDATE flags SET enabled = ? WHERE name = ?', Number(enabled), name).changes === 1
    )
  }

  /** A device has one subscription, that of the user who signed in on it last. */
  subscribe({ id }: User, { uuid, token, os, deviceType }: PushSubscription) {
    this.#database.run(
      'INSERT OR REPLACE INTO push_subscriptions (uuid, user_id, token, os, device_type) VALUES (?, ?, ?, ?, ?)',
      uuid,
      id,
      token,
      os,
      deviceType,
    )
  }

  unsubscribe(uuid: string) {
    this.#database.run('DELETE FROM push_subscriptions WHERE uuid = ?', uuid)
  }
}
