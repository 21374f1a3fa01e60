import { Program, program } from '@quavella/freedux/Command'
import type { InstrumentData } from '@quavella/qproject/instruments/InstrumentData'
import { SampledInstrumentProfile } from '@quavella/qproject/instruments/InstrumentProfile'
import { Preset } from '@quavella/qproject/presets/Preset'
import type { Project } from '@quavella/qproject/project/Project'
import { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import type { TrackMetadata } from '@quavella/qproject/tracks/TrackMetadata'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { GetProject } from './projectCommands.ts'
import { SetTrackInstrumentData, SetTrackPreset } from './soundCommands.ts'
import { AddTrackRaw, SetTrackMetadata } from './trackCommands.ts'

interface Options {
  /** Looks for a name that no track has, by counting up. */
  readonly autogenerateName?: boolean
  readonly color?: string | undefined
  /** Without one the track goes last. */
  readonly index?: number | undefined
  /** Only for presets with a sampled instrument. */
  readonly instrumentData?: InstrumentData | undefined
  readonly trackId?: string
  readonly trackMetadata?: readonly TrackMetadata[]
}

/** Adds a track with the sound of a preset; the empty preset gives it none. */
export class AddTrack extends Program<Track> {
  constructor(name: string, preset: Preset, newType: TrackType, options: Options = {}) {
    super(addTrack(name, preset, newType, { trackId: createUuid(), ...options }))
  }
}

const addTrack = (
  name: string,
  preset: Preset,
  newType: TrackType,
  options: Options & { readonly trackId: string },
) =>
  program(function* () {
    const { trackId, index, color = getTrackColorByTrackType(newType), instrumentData } = options
    const project = yield* new GetProject()
    let track = yield* new AddTrackRaw({
      trackId,
      name: options.autogenerateName ? findAvailableTrackName(project, name) : name,
      color,
      index,
      userInitiated: true,
      newType,
      transcriptVisible: false,
    })
    // That of a track without a preset has no name, but perhaps effects.
    if (preset !== Preset.empty) {
      track = yield* new SetTrackPreset({
        trackId,
        preset,
        bundled: false,
        preserveSoloMutePanVolume: false,
        preserveInstrumentData: false,
      })
    }
    if (instrumentData && preset.profile instanceof SampledInstrumentProfile) {
      const { instrumentId } = preset.profile
      track = yield* new SetTrackInstrumentData({ trackId, instrumentData, instrumentId })
    }
    for (const metadata of options.trackMetadata ?? []) yield* new SetTrackMetadata({ trackId, metadata })
    return track
  })

/** Counts the last digit up until no track has the name. Where none has it without a number, it stays as it is. */
export function findAvailableTrackName(project: Project, name: string): string {
  const taken = new Set(project.tracks.values.map((track) => track.name))
  const [, stem = name, digit = '1'] = /^(.*)(\d)$/.exec(name) ?? []
  let number = Number(digit)
  while (taken.has(number < 2 ? stem : `${stem}${number}`)) number++
  return number < 2 && !name.endsWith(`${number}`) ? stem : `${stem}${number}`
}

export function getTrackColorByTrackType(type: TrackType): string {
  if (type === TrackType.sampler) return Track.getPredefinedColorForIndex(6)
  if (type === TrackType.drums || type === TrackType.drummer) return Track.getPredefinedColorForIndex(4)
  return Track.getPredefinedColorForIndex(type.dataType === 'NoteBased' ? 2 : 3)
}
