import { Project } from '@quavella/qproject/project/Project'
import { equals } from '@quavella/qutils/equals'
import type { EngineInvoker, EngineRequest } from '../EngineInvoker.ts'
import type { AudioLibrary } from './AudioLibrary.ts'
import { NumberedTexts } from './NumberedTexts.ts'
import { ProjectTranslator } from './ProjectTranslator.ts'

/** Keeps what one runtime of the engine plays the same as a project, by telling it only what sounds different. */
export class ProjectAudioStreamAdapter {
  /** The engine's numbers for tracks, effects and regions. */
  readonly ids = new NumberedTexts()
  private readonly runtime: number
  private readonly engine: EngineInvoker
  private readonly translator: ProjectTranslator
  private sent: Project | undefined
  /** The engine has refused something, so that nobody knows what it plays. */
  private isUnsure = false

  constructor(runtime: number, engine: EngineInvoker, audio: AudioLibrary) {
    this.runtime = runtime
    this.engine = engine
    this.translator = new ProjectTranslator(this.ids, audio)
  }

  /** Completes when the engine has taken it over. */
  async send(project: Project): Promise<void> {
    if (project === this.sent) return
    const request = this.translate(this.sent, project)
    this.sent = project
    if (!request) return
    try {
      await this.engine.invoke(request)
    } catch (error) {
      this.isUnsure = true
      throw error
    }
  }

  private translate(sent: Project | undefined, project: Project): EngineRequest | undefined {
    const { runtime, translator } = this
    if (!sent || this.isUnsure || needsFullLoad(sent, project)) {
      const translated = translator.translate(sent ?? Project.empty, project)
      this.isUnsure = false
      return { type: 'ProjectLoad', runtime, project: translated }
    }
    const difference = translator.compare(sent, project)
    return difference && { type: 'ProjectChange', runtime, difference }
  }
}

const needsFullLoad = (before: Project, after: Project): boolean =>
  before.id !== after.id || !before.tempo.equals(after.tempo) || !equals(before.key, after.key)
