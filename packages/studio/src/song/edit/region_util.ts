// One region by itself: trimmed, repeated, faded, renamed, with other audio.

import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import {
  SetRegionData,
  SetRegionName,
  SetRegionTranscript,
} from '@quavella/acp/project_management/commands/regionCommands'
import { TrimRegionLoops } from '@quavella/acp/project_management/commands/selectionCommands'
import { type Command, program } from '@quavella/freedux/Command'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import type { Transcript } from '@quavella/qproject/content/Transcript'
import type { Project } from '@quavella/qproject/project/Project'
import { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { MediaRegion } from '@quavella/qproject/regions/MediaRegion'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { minLength, Region } from '@quavella/qproject/regions/Region'
import { clamp, roundToPrecision } from '@quavella/qutils/numbers'
import { constrain, lookupRegion, setMeasures } from './region_editing.ts'
import { clearTrackSpace } from './track_util.ts'

interface AudioChanges {
  readonly data?: AudioData
  readonly dataStart?: number
  readonly dataEnd?: number
  readonly startBeat?: number
  /**
   * An explicit undefined leaves the length as it is, since setMeasures skips it.
   */
  readonly length?: number | undefined
  readonly fadeInBeats?: number
  readonly fadeOutBeats?: number
  readonly name?: string
  readonly transcript?: Transcript
}

/** Changes several things of an audio region at once and then brings it within its limits. */
export const modifyAudioRegion = (
  regionId: string,
  trackId: string,
  { data, name, transcript, ...measures }: AudioChanges,
): Command<AudioRegion> =>
  program(function* () {
    const place = { trackId, regionId }
    // The audio is replaced before the window is set, and the limits are applied last, so that
    // they are judged by the new audio and the new measures together.
    if (data) yield* new SetRegionData({ ...place, data, ignoreOnClientIdMismatch: false })
    yield* setMeasures(place, measures)
    // Compared with undefined, so that an empty name can be set too.
    if (name !== undefined) yield* new SetRegionName({ ...place, name })
    if (transcript) {
      const source = { transcript }
      yield* new SetRegionTranscript({ ...place, source, ignoreOnClientIdMismatch: false })
    }
    return yield* constrain(place, AudioRegion)
  })

/** Sets one fade, and the other gives way to it. With both given the fade-in comes first. */
export const setFadeBeatsPushing = (
  fadeIn: number | undefined,
  fadeOut: number | undefined,
  regionId: string,
  trackId: string,
): Command =>
  lookupRegion(regionId, Region).bind(({ length, fadeInBeats, fadeOutBeats }) => {
    // What isn't given keeps its present value, and neither fade may be longer than the region.
    const wantedIn = clamp(fadeIn ?? fadeInBeats, 0, length)
    const wantedOut = clamp(fadeOut ?? fadeOutBeats, 0, length)
    // The fade-in gives way only when it wasn't given. In a region of 4 beats, a fade-in of 3 and
    // a fade-out of 2 become 3 and 1.
    const fades =
      fadeIn === undefined
        ? { fadeInBeats: makeRoom(wantedIn, length - wantedOut), fadeOutBeats: wantedOut }
        : { fadeInBeats: wantedIn, fadeOutBeats: makeRoom(wantedOut, length - wantedIn) }
    return setMeasures({ trackId, regionId }, fades)
  })

/**
 * The room is never negative, because the other fade has been held to the length of the region.
 */
const makeRoom = (fade: number, room: number) => roundToPrecision(Math.min(fade, room))

/** Runs nothing when the track or its region has gone. */
const editIfThere = (
  trackId: string,
  regionId: string,
  edit: (region: Region, project: Project) => Command,
): Command =>
  program(function* () {
    // The project is read when the command runs, so a region removed since the command was built
    // is noticed.
    const project = yield* new GetProject()
    const region = project.getTrack(trackId)?.getRegion(regionId)
    if (region) yield* edit(region, project)
  })

/** Lets a region repeat its window until `seconds`, but at least play it once. */
export const repeatRegion = (
  regionId: string,
  shouldClearTrackSpace: boolean,
  trackId: string,
  seconds: number,
): Command =>
  editIfThere(trackId, regionId, (region, { tempo }) =>
    program(function* () {
      const { startBeat, dataLength } = region
      // A region that is already shorter than its window need not grow to a full pass. With a
      // window of 4 beats and a length of 7 the least is 4; with a length of 3 it is 3.
      const least = Math.min(dataLength, region.length)
      const length = roundToPrecision(Math.max(tempo.positionToBeat(seconds) - startBeat, least))
      // Room is made before the region grows, up to its new end. The region itself is excepted, or
      // it would be cut as well.
      if (shouldClearTrackSpace) {
        yield* clearTrackSpace(new Set([regionId]), trackId, startBeat + length, startBeat)
      }
      const place = { trackId, regionId }
      yield* setMeasures(place, { length })
      yield* constrain(place, Region)
    }),
  )

interface TrimOptions {
  /**
   * Leaving this out or passing undefined gives the general least length, minLength.
   */
  readonly minLengthBeats?: number | undefined
  readonly shouldClearTrackSpace?: boolean
}

/** Moves the start or the end of a region and of its window to `seconds`, as far as the content goes. */
export const trimRegion = (
  isStart: boolean,
  regionId: string,
  trackId: string,
  seconds: number,
  { minLengthBeats = minLength, shouldClearTrackSpace = false }: TrimOptions = {},
): Command =>
  editIfThere(trackId, regionId, (found, { tempo }) =>
    program(function* () {
      // The window of a loop may be longer than the cycle that it was added to.
      const region = found.constrain()
      const beat = tempo.positionToBeat(seconds)
      // Both clamps yield how far the edge may move, in beats: positive is later, negative is
      // earlier. The end is measured from the end of the first pass, because it is the window that
      // is trimmed. A first pass ending at beat 4 and a target of beat 6 ask for 2 beats more.
      const measures = isStart
        ? trimStart(region, region.clampTrimStart(beat - region.startBeat, true, minLengthBeats))
        : trimEnd(region, region.clampTrimEnd(beat - region.firstPassEnd, minLengthBeats))
      const place = { trackId, regionId }
      yield* setMeasures(place, measures)
      // The span to clear is taken from the constrained region, so neighbours lose only what the
      // region really covers.
      const { startBeat, endBeat } = yield* constrain(place, Region)
      if (shouldClearTrackSpace) yield* clearTrackSpace(new Set([regionId]), trackId, endBeat, startBeat)
    }),
  )

/**
 * Start and length change by opposite amounts, so the end stays put. Moving a region of 4 beats at
 * beat 4 by 1 gives a start of 5 and a length of 3.
 */
const trimStart = (region: Region, beats: number) => ({
  ...moveWindow(region, 'Start', beats),
  startBeat: roundToPrecision(region.startBeat + beats),
  length: roundToPrecision(region.length - beats),
})

/**
 * The start stays, and the length changes by as much as the end of the window.
 */
const trimEnd = (region: Region, beats: number) => ({
  ...moveWindow(region, 'End', beats),
  length: roundToPrecision(region.length + beats),
})

function moveWindow(region: Region, edge: 'Start' | 'End', beats: number) {
  if (region instanceof MediaRegion) {
    // The window of media is measured in seconds and that of notes in beats. At two beats per
    // second, one beat moves a media window by 0.5 seconds.
    const seconds = beats / region.tempo.beatsPerSecond
    return { [`data${edge}`]: roundToPrecision(region[`data${edge}`] + seconds) }
  }
  if (region instanceof NoteRegion) {
    return { [`data${edge}Beat`]: roundToPrecision(region[`data${edge}Beat`] + beats) }
  }
  // Regions of other kinds get only their new start and length.
  return {}
}

/**
 * The number is handed on as a difference, with no absolute value beside it.
 */
export const buildModifyRegionsCommand = (regionIds: ReadonlySet<string>, deltaValue: number): Command =>
  new TrimRegionLoops({ regionIds, value: undefined, deltaValue })
