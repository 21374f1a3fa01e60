import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { SetTrackPreset } from '@quavella/acp/project_management/commands/soundCommands'
import { type Command, program } from '@quavella/freedux/Command'
import { GetState } from '@quavella/freedux/meta_commands'
import type { Preset } from '@quavella/qproject/presets/Preset'
import { availablePresetsForPicker, retiredDrumsId } from '../../song/presets/searchPresets.ts'

/** Gives the track another sound; its place in the mix stays. */
export const changePreset = (trackId: string, preset: Preset): Command<unknown> =>
  new SetTrackPreset({
    trackId,
    preset,
    bundled: false,
    preserveSoloMutePanVolume: true,
    preserveInstrumentData: false,
  })

/** Goes on from the sound that the track has when its turn comes: people press quickly. */
export const stepPreset = (trackId: string, steps: 1 | -1): Command =>
  program(function* () {
    const track = (yield* new GetProject()).tracks.get(trackId)
    const presets = yield* new GetState(PresetsState)
    if (!track) return
    const current = presets.getPresetById(track.trackPreset.id)
    const next = stepFrom(current, availablePresetsForPicker(presets, track), steps)
    if (next) yield* changePreset(trackId, next)
  })

/** What new drum tracks have. */
const newDrumsId = 'aYKy3oIwTYS30TdMd0cwWQ'

/** After the last one comes the first. None when there is nothing to choose. */
function stepFrom(
  current: Preset | undefined,
  presets: readonly Preset[],
  steps: 1 | -1,
): Preset | undefined {
  if (!current) return presets.at(steps === 1 ? 0 : -1)
  if (current.id === retiredDrumsId) return presets.find(({ id }) => id === newDrumsId)
  const index = presets.findIndex(({ id }) => id === current.id)
  return index < 0 ? presets[0] : presets[(index + steps + presets.length) % presets.length]
}
