/*
 * Swaps a track's preset through a single stored command, labelled with a translated text.
 */
import { SetTrackPreset } from '@quavella/acp/project_management/commands/soundCommands'
import type { BaseStore } from '@quavella/freedux/Store'
import type { Preset } from '@quavella/qproject/presets/Preset'
import { t } from '../../i18n/strings.ts'

/** Gives the track another sound; its place in the mix stays. */
export async function changePreset(store: BaseStore, trackId: string, preset: Preset): Promise<void> {
  // Solo, mute, pan and volume are carried over, while the data of the former instrument is not,
  // as it belongs to the old sound.
  const command = new SetTrackPreset({
    trackId,
    preset,
    bundled: false,
    preserveSoloMutePanVolume: true,
    preserveInstrumentData: false,
  })
  await store.perform(command, 'persist', t.contributor.changePreset)
}
