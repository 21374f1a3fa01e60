import type { PresetsState } from '@quavella/acp/presets/PresetsState'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { AddAudioRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { type Command, program } from '@quavella/freedux/Command'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import type { Region } from '@quavella/qproject/regions/Region'
import { plainAudioRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { newTrackColor } from '../edit/newTrackColor.ts'
import { clearTrackSpace } from '../edit/track_util.ts'
import type { TakePlace } from './Take.ts'

/** In beats: no take begins or ends with a click. */
const fade = 0.001
const type = TrackType.vocals

/**
 * Puts a take where it was sung, in place of what was there. If somebody has removed its track or sung there meanwhile,
 * it gets one of its own. A take that is shorter than its latency holds nothing that was sung.
 */
export const placeTake = (
  audioData: AudioData,
  { trackId: wantedId, startPosition, latency, before, ...place }: TakePlace,
  presets: PresetsState,
  regionId = createUuid(),
): Command =>
  program(function* () {
    if (audioData.duration <= latency) return
    const project = yield* new GetProject()
    const wanted = project.getTrack(wantedId)
    const startBeat = place.startBeat ?? project.tempo.positionToBeat(startPosition)
    const length = (audioData.duration - latency) * project.tempo.beatsPerSecond
    const isNew = ({ id }: Region) => before !== undefined && !before.includes(id)
    const isInTheWay = (region: Region) =>
      isNew(region) && region.startBeat < startBeat + length && region.endBeat > startBeat
    const isFree = wanted?.isAudio && !wanted.regions.some(isInTheWay)
    const idea = wantedId === '' ? 'Recording' : undefined
    const { id: trackId } = isFree ? wanted : yield* addVocals(presets, idea)
    yield* clearTrackSpace(new Set(), trackId, startBeat + length, startBeat)
    yield* new AddAudioRegion({
      ...plainAudioRegion,
      trackId,
      regionId,
      data: audioData,
      dataStart: latency,
      dataEnd: audioData.duration,
      startBeat,
      length,
      ...(idea ? { name: idea } : { fadeInBeats: fade, fadeOutBeats: fade }),
    })
  })

function addVocals(presets: PresetsState, name: string | undefined): Command<Track> {
  const preset = presets.getDefaultOrEmpty(type)
  const color = newTrackColor(type)
  const autogenerateName = name === undefined
  return new AddTrack(name ?? 'Vocals ', preset, type, { trackId: createUuid(), color, autogenerateName })
}
