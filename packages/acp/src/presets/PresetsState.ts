import { SubState } from '@quavella/freedux/SubState'
import { Preset } from '@quavella/qproject/presets/Preset'
import { PresetMetadata } from '@quavella/qproject/presets/PresetMetadata'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { data } from '@quavella/qutils/data'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { Views } from '../catalogues/Views.ts'
import { fromMixerChannelState } from '../project_management/channelSettings.ts'

/** For tracks that come with a loop, a file or a recording. What one adds by hand begins with a sound of the app's choice. */
const defaultIds = new Map([
  [TrackType.guitar, 'guitar38'],
  [TrackType.vocals, 'FZ9ueH6lSou5VCuZGPxYtA'],
  [TrackType.loop, 'backing1'],
  [TrackType.drums, 'drum5'],
  [TrackType.drummer, 'drum5'],
  [TrackType.keyboard, 'keyboard1'],
  [TrackType.sampler, 'keyboard1'],
])

/** Samplers start as keys, and become whatever is put into them. */
const samplerMetadata = new PresetMetadata({
  category: 'Sampler/Keys',
  status: 'private',
  isNew: false,
  isFeatured: false,
})

/** The sounds that tracks can have. */
export class PresetsState extends data<{ views: Views<Preset> }>(SubState) {
  static readonly empty = new PresetsState({ views: Views.empty })

  getPresetById(id: string): Preset | undefined {
    return this.views.entries.get(id)
  }

  /** Until then nothing is known of default presets. */
  get viewHasBeenLoaded(): boolean {
    return this.views.getView('public').size > 0
  }

  getDefaultForTrackType(type: TrackType): Preset | undefined {
    if (!this.viewHasBeenLoaded) {
      throw new Error('Trying to read presets before public list was fully loaded')
    }
    const id = defaultIds.get(type)
    if (id === undefined) throw new RangeError(`bad track type ${type.name}`)
    const preset = this.getPresetById(id)
    return type === TrackType.sampler ? preset?.copy({ meta: samplerMetadata, displayName: '' }) : preset
  }

  /** For what can't wait for the catalogue: without it, a track has a plain sound. */
  getDefaultOrEmpty(type: TrackType): Preset {
    return (this.viewHasBeenLoaded ? this.getDefaultForTrackType(type) : undefined) ?? Preset.empty
  }

  /** A preset of what the track sounds like now, apart from its place in the mix. */
  createPresetFromTrack({ softwareInstrumentState, mixerChannelState, trackPreset, type }: Track): Preset {
    const params = softwareInstrumentState?.paramStates.values ?? []
    return new Preset({
      id: trackPreset.id,
      displayName: trackPreset.displayName,
      quickControls: trackPreset.quickControls,
      profile: softwareInstrumentState?.profile,
      channelSettings: fromMixerChannelState(mixerChannelState).reset(),
      siParams: SortedMap.of(params.map(({ name, value }) => [name, value])),
      meta: this.getPresetById(trackPreset.id)?.meta ?? this.getDefaultMetadata(type),
    })
  }

  /** None while the catalogue is on its way: to copy a track nobody has to wait for it. */
  private getDefaultMetadata(type: TrackType): PresetMetadata | undefined {
    return type === TrackType.sampler ? samplerMetadata : this.getPresetById(defaultIds.get(type) ?? '')?.meta
  }
}
