import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { map, type Observable, toArray } from 'rxjs'

/** One piece of a mixdown. */
export interface ProjectMixdownEvent {
  readonly blob: BufferAudioBlob
  /** Seconds from the start of the rendering to this piece. */
  readonly duration: number
}

/** All pieces as one, when the last has come. */
export const joinStream = (events: Observable<ProjectMixdownEvent>): Observable<ProjectMixdownEvent> =>
  events.pipe(toArray(), map(joinPieces))

function joinPieces(pieces: readonly ProjectMixdownEvent[]): ProjectMixdownEvent {
  const last = pieces.at(-1)
  if (!last) throw new Error('No ProjectMixdownEvents produced')
  if (pieces.length === 1) return last
  return { blob: BufferAudioBlob.join(pieces.map(({ blob }) => blob)), duration: last.duration }
}
