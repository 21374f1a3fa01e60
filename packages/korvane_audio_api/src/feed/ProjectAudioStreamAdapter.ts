import { Project } from '@quavella/qproject/project/Project'
import { equals } from '@quavella/qutils/equals'
import type { EngineInvoker } from '../EngineInvoker.ts'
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

  constructor(runtime: number, engine: EngineInvoker, audio: AudioLibrary) {
    this.runtime = runtime
    this.engine = engine
    this.translator = new ProjectTranslator(this.ids, audio)
  }

  /** Completes when the engine has taken it over. */
  async send(project: Project): Promise<void> {
    const { runtime, sent } = this
    if (project === sent) return
    this.sent = project
    if (!sent || needsFullLoad(sent, project)) {
      const translated = this.translator.translate(sent ?? Project.empty, project)
      await this.engine.invoke({ type: 'ProjectLoad', runtime, project: translated })
      return
    }
    const difference = this.translator.compare(sent, project)
    if (difference) await this.engine.invoke({ type: 'ProjectChange', runtime, difference })
  }
}

const needsFullLoad = (before: Project, after: Project): boolean =>
  before.id !== after.id || !before.tempo.equals(after.tempo) || !equals(before.key, after.key)
