/*
 * Decides how a new instrument begins. Where the jam is not offered, the instrument opens at once
 * with the default of the track creation service. Where it is, a sheet asks first, and the answer
 * leads to that service with an editor named, or to the loop browser.
 */
import { SetSelectedTagNames } from '../../song/loops/LoopBrowserState.ts'
import { PushStudioEditor } from '../../song/workspace/StudioState.ts'
import { DynamicSizeSheet } from '../../ui/modal/Modal.ts'
import { showModal } from '../../ui/modal/showModal.ts'
import { EditorOptionsSheet, type EditorOptionType } from './EditorOptionsSheet.tsx'
import { type Instrument, instruments } from './instruments.ts'
import type { StudioSession } from './StudioSession.ts'

/**
 * Closing the sheet without a choice answers undefined, and the caller then adds nothing.
 */
const askHowToBegin = (instrument: Instrument): Promise<EditorOptionType | undefined> =>
  showModal(
    new DynamicSizeSheet<EditorOptionType>((close) => (
      <EditorOptionsSheet
        title={instruments[instrument].undoName()}
        options={[instrument === 'drums' ? 'beatMaker' : 'melodyMaker', 'jam', 'loops']}
        onChoose={close}
        onClose={() => close()}
      />
    )),
  )

/** Adds an instrument, in the way that the user chooses where one can jam. */
export async function addInstrument(
  instrument: Instrument,
  { needs, store, trackCreation }: Pick<StudioSession, 'needs' | 'store' | 'trackCreation'>,
): Promise<void> {
  const hasChoice = needs.experimentationService.getBool('mobile-studio-jam-feature.enabled')
  if (!hasChoice) return trackCreation.openInstrument(instrument)
  const option = await askHowToBegin(instrument)
  if (option === 'loops') {
    // No track is added on this path; the browser opens with the instrument as its only selected
    // tag.
    await store.perform(new SetSelectedTagNames([instrument]).andThen(new PushStudioEditor('loopBrowser')))
  } else if (option) {
    // Beat maker and melody maker both lead to the sequencer.
    await trackCreation.openInstrument(instrument, { editor: option === 'jam' ? 'jam' : 'sequencer' })
  }
}
