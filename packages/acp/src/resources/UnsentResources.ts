import { Logger } from '@quavella/qlogger/Logger'
import type { LoadableResource } from '@quavella/qproject/content/LoadableResource'
import { decodeWithExtraLogs, encodeJson } from '@quavella/qutils/json'
import { type StorageApi, StorageKey } from '../storage/StorageApi.ts'
import type { KeptForm } from './ResourceKind.ts'

const logger = new Logger('UnsentResources', { scope: 'ACP' })
const folder = 'unsent content'

interface Unsent<Resource> {
  readonly projectId: string
  readonly resource: Resource
}

/** What one user has made and the service doesn't have, kept on the device for the case that the app ends before. */
export class UnsentResources {
  private readonly storage: StorageApi<string>
  private readonly userId: number

  constructor(storage: StorageApi<string>, userId: number) {
    this.storage = storage
    this.userId = userId
  }

  /** The ids of the projects for which anybody's app has still to send something. */
  static async findProjects(storage: StorageApi<string>): Promise<readonly string[]> {
    const keys = await storage.listKeys()
    return keys.flatMap(({ segments: [first, , , projectId] }) =>
      first === folder && projectId !== undefined ? projectId : [],
    )
  }

  /** Whether some run of the app, perhaps in another window, has still to send what a user has made, for one project or any. */
  static async areLeft(storage: StorageApi<string>, userId: number, projectId?: string): Promise<boolean> {
    const keys = await storage.listKeys()
    return keys.some(
      ({ segments: [first, owner, , project] }) =>
        first === folder && owner === `${userId}` && project === (projectId ?? project),
    )
  }

  /** Begins to write at once: the page may be gone in a moment. */
  async keep<Resource extends LoadableResource>(
    { name, codec }: KeptForm<Resource>,
    { projectId, resource }: Unsent<Resource>,
  ): Promise<void> {
    await this.storage.write(this.toKey(name, projectId, resource.id), encodeJson(codec.write(resource)))
  }

  async forget(
    { name }: Pick<KeptForm<unknown>, 'name'>,
    { projectId, resource }: Unsent<LoadableResource>,
  ): Promise<void> {
    try {
      await this.storage.delete(this.toKey(name, projectId, resource.id))
    } catch (error) {
      logger.warn(`${resource.id} is still kept`, error)
    }
  }

  async find<Resource extends LoadableResource>(
    { name, codec }: KeptForm<Resource>,
    projectId: string,
    id: string,
  ): Promise<Resource | undefined> {
    const text = await this.storage.read(this.toKey(name, projectId, id))
    return text === undefined ? undefined : codec.read(decodeWithExtraLogs(text))
  }

  /** Of all projects. What can't be read is passed over. */
  async findAll<Resource extends LoadableResource>(form: KeptForm<Resource>): Promise<Unsent<Resource>[]> {
    const place = [folder, `${this.userId}`, form.name].join()
    const keys = (await this.storage.listKeys()).filter(
      ({ segments }) => segments.slice(0, 3).join() === place,
    )
    const found = keys.map(async ({ segments: [, , , projectId = '', id = ''] }) => {
      try {
        const resource = await this.find(form, projectId, id)
        return resource && { projectId, resource }
      } catch (error) {
        logger.error(`The unsent ${id} can't be read`, error)
        return undefined
      }
    })
    return (await Promise.all(found)).filter((unsent) => unsent !== undefined)
  }

  private toKey(name: string, projectId: string, id: string): StorageKey {
    return new StorageKey(folder, `${this.userId}`, name, projectId, id)
  }
}
