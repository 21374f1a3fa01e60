import type { Project } from '@quavella/qproject/project/Project'

/**
 * Where in the mixer a mixdown is taken: behind the master channel, before its settings and effects,
 * behind the effects of the tracks, or before them.
 */
export type TapPoint = 'postMaster' | 'preMaster' | 'postTrackInserts' | 'preTrackInserts'

export interface ProjectMixdownOptions {
  readonly project: Project
  readonly sampleRate: number
  readonly channels: number
  /** The span to render, in seconds of the project. */
  readonly schedulingStartSeconds: number
  readonly schedulingEndSeconds: number
  /** Brings the peak to -1 dB, unless the mix is nearly silent. */
  readonly normalize: boolean
  /** Fades the first and the last 10 ms. */
  readonly fade: boolean
  readonly tapPoint: TapPoint
  /** Hears of the progress from 0 to 1. */
  readonly onProgress?: ((progress: number) => void) | undefined
}
