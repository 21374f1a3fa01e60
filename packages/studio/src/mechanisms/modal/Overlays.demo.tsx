/*
 * Shows the modals and snack bars of this folder on a demo page, with stubs in place of the studio
 * and the reports. A press on one of the first four buttons opens a modal and waits for the value
 * it is closed with, which then appears in the output below the row. Modals also renders the
 * hosts. SnackBars renders none of its own: its messages go through the messenger that both share
 * at module level, so they need Modals on the page to be seen.
 */
import { useState } from 'react'
import { Button } from '../controls/Button.tsx'
import { SnackBarMessenger } from '../snack_bar/SnackBarMessenger.ts'
import { SnackBarService } from '../snack_bar/SnackBarService.tsx'
import { type CloseModal, CtaDialog, Dialog, DynamicSizeSheet, FullScreenSheet } from './Modal.ts'
import { useModalTitleId } from './ModalHost.tsx'
import { OverlayHosts } from './OverlayHosts.tsx'
import { ProgressIndicatorArea } from './ProgressIndicatorArea.tsx'
import { showModal } from './showModal.ts'

const messenger = new SnackBarMessenger()
/**
 * Just as much of a studio as the snack bar service is given here: there is one undoable action
 * with a fixed name, and undoing it changes nothing.
 */
const studio = {
  studioEditors: [],
  getLastUndoable: async () => ({ name: 'Remove track' }),
  undo: async () => {},
}
const reports = { reportException: console.error, reportMessage: console.error }
const snackBars = new SnackBarService(async () => studio, reports, messenger)

const row = { display: 'flex', flexWrap: 'wrap', gap: 16, margin: '16px 0' } as const

/**
 * The second button opens this same content again in a sheet of its own. That sheet gets its own
 * `end`, so its Done leaves the sheet below open, and its value is dropped because nobody awaits
 * it for the output.
 */
function Content({ close }: { close: CloseModal<string> }) {
  return (
    <div style={{ padding: 24 }}>
      <h2 id={useModalTitleId()} className="title-large" style={{ marginTop: 0 }}>
        Rename project
      </h2>
      <p>Whatever the caller wants to show.</p>
      <div style={row}>
        <Button primary onPress={() => close('Done')}>
          Done
        </Button>
        <Button onPress={() => showModal(new DynamicSizeSheet<string>((end) => <Content close={end} />))}>
          Another sheet
        </Button>
      </div>
    </div>
  )
}

const progress = {
  subscribe(listener: (value: number) => void) {
    let step = 0
    // Goes up by 0.05 five times a second and so reaches 1 after 20 steps, or 4 seconds. From then
    // on it repeats 1 until somebody unsubscribes, since only that clears the timer.
    const timer = setInterval(() => listener(Math.min(++step / 20, 1)), 200)
    return { unsubscribe: () => clearInterval(timer) }
  },
}

export function Modals() {
  const [answer, setAnswer] = useState('')
  // Makes a press handler that is done only when the modal has closed. Closing without a value, as
  // Cancel does, gives "Dismissed"; because of `??`, an empty string would still count as an
  // answer.
  const show = (modal: FullScreenSheet<string>) => async () =>
    setAnswer((await showModal(modal)) ?? 'Dismissed')
  const content = (close: CloseModal<string>) => <Content close={close} />
  const confirmation = new CtaDialog<string>({
    title: 'Delete project?',
    content: () => 'This cannot be undone.',
    actions: (close) => (
      <>
        <Button onPress={() => close()}>Cancel</Button>
        <Button primary themeSet="negative" onPress={() => close('Deleted')}>
          Delete
        </Button>
      </>
    ),
  })
  return (
    <>
      <div style={row}>
        <Button onPress={show(new DynamicSizeSheet(content))}>Sheet</Button>
        <Button onPress={show(new FullScreenSheet(content))}>Full-screen sheet</Button>
        <Button onPress={show(new Dialog(content))}>Dialog</Button>
        <Button onPress={show(confirmation)}>Confirmation</Button>
        <Button
          onPress={() =>
            ProgressIndicatorArea.showAsModalBottomSheet({
              title: 'Changing tempo...',
              progress,
              onCancel: (close) => close(),
            })
          }
        >
          Progress
        </Button>
      </div>
      <output>{answer}</output>
      <OverlayHosts snackBars={messenger} />
    </>
  )
}

/**
 * The last message has a very long duration, so that in practice its own Hide button ends it.
 */
export const SnackBars = () => (
  <div style={row}>
    <Button onPress={() => snackBars.showSnackBar('Copied', { bottomMargin: 12 })}>Message</Button>
    <Button onPress={() => snackBars.showSnackBarWithUndo('Removed track "Drums"')}>With undo</Button>
    <Button
      onPress={() =>
        snackBars.showSnackBar('Export is being prepared...', {
          bottomMargin: 12,
          duration: 604_800_000,
          trailing: (
            <Button size="small" onPress={snackBars.hideCurrentSnackBar}>
              Hide
            </Button>
          ),
        })
      }
    >
      Until hidden
    </Button>
  </div>
)
