/*
 * Demonstrates modals and snack bars with stand-alone data. A button in `Modals` opens a modal,
 * its content calls `close` with a string or nothing, and the awaited answer lands in the `output`
 * element. The snack bar service and `OverlayHosts` share one messenger at module level, so
 * buttons in either component can reach the same host.
 */
import { useState } from 'react'
import { Button } from '../controls/Button.tsx'
import { Prompt } from '../controls/Prompt.tsx'
import { useModalTitleId } from '../controls/useModalTitleId.ts'
import { OverlayHosts } from '../snack_bar/OverlayHosts.tsx'
import { SnackBarMessenger } from '../snack_bar/SnackBarMessenger.ts'
import { SnackBarService } from '../snack_bar/SnackBarService.tsx'
import { type CloseModal, CtaDialog, Dialog, DynamicSizeSheet, FullScreenSheet, type Modal } from './Modal.ts'
import { ProgressIndicatorArea } from './ProgressIndicatorArea.tsx'
import { type ModalOptions, showModal } from './showModal.ts'

const messenger = new SnackBarMessenger()
/**
 * Enough of a studio for the service: no editors, and an undo that resolves to a fixed text.
 */
const studio = { studioEditors: [], undo: async () => 'Undo: Remove track' }
const reports = { reportException: console.error, reportMessage: console.error }
const snackBars = new SnackBarService(async () => studio, reports, messenger)

const row = { display: 'flex', flexWrap: 'wrap', gap: 16, margin: '16px 0' } as const

/**
 * The heading takes its id from the modal around it, which names the dialog for screen readers.
 * Sheets can be stacked without end, since the content opens another sheet with itself inside. The
 * answer of such an inner sheet is dropped; the page shows that of the modal it opened itself.
 */
function Content({ close }: { close: CloseModal<string> }) {
  return (
    <div style={{ padding: 24 }}>
      <h2 id={useModalTitleId()} style={{ marginTop: 0 }}>
        A sheet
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

/**
 * The draft name lives in here, so it starts from 'My song' with each opening. Cancelling closes
 * without a value, which counts as a dismissal.
 */
function Rename({ close }: { close: CloseModal<string> }) {
  const [name, setName] = useState('My song')
  return (
    <Prompt
      title="Rename project"
      value={name}
      onChange={setName}
      onConfirm={() => close(name)}
      onCancel={() => close()}
    />
  )
}

const progress = {
  subscribe(listener: (value: number) => void) {
    // The count belongs to the subscription, so a new sheet starts from the beginning.
    let step = 0
    // The first call comes after 200 ms with 1 / 20 = 0.05, and the twentieth, after 4 seconds,
    // with 1. From then on it repeats 1 until someone unsubscribes.
    const timer = setInterval(() => listener(Math.min(++step / 20, 1)), 200)
    return { unsubscribe: () => clearInterval(timer) }
  },
}

export function Modals() {
  const [answer, setAnswer] = useState('')
  // Gives a press handler rather than showing at once. `??` replaces undefined but not an empty
  // string, so a name that was cleared and confirmed is not shown as 'Dismissed'.
  const show = (modal: Modal<string>, options?: ModalOptions) => async () =>
    setAnswer((await showModal(modal, options)) ?? 'Dismissed')
  const rename = (close: CloseModal<string>) => <Rename close={close} />
  const confirmation = new CtaDialog<string>({
    title: 'Delete project?',
    content: () => 'This cannot be undone.',
    // The type argument above makes `close` accept a string here: 'Deleted' becomes the answer,
    // while Cancel gives none.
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
        <Button onPress={show(new DynamicSizeSheet((close) => <Content close={close} />))}>Sheet</Button>
        <Button onPress={show(new FullScreenSheet(rename))}>Full-screen sheet</Button>
        <Button onPress={show(new Dialog(rename), { dialogConstraints: { maxHeight: 200 } })}>Dialog</Button>
        <Button onPress={show(confirmation)}>Confirmation</Button>
        <Button
          onPress={() =>
            ProgressIndicatorArea.showAsModalBottomSheet({
              title: 'Changing tempo...',
              progress,
              // Cancelling does not close a progress sheet by itself, so the handler has to call
              // `close`.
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
