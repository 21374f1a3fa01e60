import { MemoryStorage } from '@quavella/acp/testing/MemoryStorage'
import { keyOf } from '@quavella/acp/user_audio/audioFiles'
import { MemoryFiles } from '@quavella/acp_platform/testing/MemoryFiles'
import { Member } from './Member.ts'

/** Somebody's phone: what the app keeps there outlives it. */
export class Phone {
  readonly #person: Parameters<typeof Member.signIn>[0]
  readonly #servicePort: number
  readonly #texts = new MemoryStorage()
  #files = new MemoryFiles()

  constructor(person: Parameters<typeof Member.signIn>[0], servicePort: number) {
    this.#person = person
    this.#servicePort = servicePort
  }

  /** Starts the app, perhaps in a further window. */
  async open(projectId: string): Promise<Member> {
    this.#files = this.#files.reopen()
    const member = await Member.signIn(this.#person, this.#servicePort, this.#texts, this.#files)
    await member.open(projectId)
    return member
  }

  /** Whether recordings are on the phone, and no longer in the app's memory alone. */
  async hasTakes({ project }: Member): Promise<boolean> {
    const storage = this.#files.getProjectStorageManager(project.id)
    const takes = project.audioRegions.filter(({ audioData }) => audioData.isDirty)
    const found = takes.map(({ audioData }) => storage.readPlatformAudioBlob(keyOf(audioData), 'project'))
    return (await Promise.all(found)).every((blob) => blob !== undefined)
  }
}
