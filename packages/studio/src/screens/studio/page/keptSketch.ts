import { browserSessionCookies } from '../../../app/client/SessionCookies.ts'

/** One time through what a region holds. Its place is in hundredths of the timeline's width. */
export type SketchedPass = readonly [left: number, width: number, opacity: number]

/** What the studio shows of a song that has not loaded yet. */
export interface SongSketch {
  readonly title: string
  readonly subtitle: string
  readonly isEmpty: boolean
  /** Whether the user makes it alone, and may invite others. */
  readonly invites: boolean
  readonly tracks: readonly {
    readonly name: string
    readonly themeSet: string
    readonly passes: readonly SketchedPass[]
  }[]
}

/** Whoever signs in next on this device sees nothing of it. */
const keyOf = (projectId: string) => `song/${browserSessionCookies.userId}/${projectId}`

/** For the next time that the browser loads this page. */
export function keepSketch(projectId: string, sketch: SongSketch): void {
  try {
    sessionStorage.setItem(keyOf(projectId), JSON.stringify(sketch))
  } catch {
    // There is no space left. The song then comes without it.
  }
}

export function readSketch(projectId: string): SongSketch | undefined {
  const kept = sessionStorage.getItem(keyOf(projectId))
  return kept === null ? undefined : JSON.parse(kept)
}
