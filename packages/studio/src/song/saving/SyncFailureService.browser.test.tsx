/*
 * Drives SyncFailureService through a store by performing commands, and checks what the user gets
 * to read: short messages, gathered in a list, or dialogs, found in the rendered ModalHost. open()
 * sets up the store, the stubs and the started service, and hands back helpers to cause a failure
 * and press a button. Tests about timing fake the clock before they call open(), so that the
 * service's waits start on that clock. The last two tests run in real time, as the dialogs come
 * straight from the sync state without a delay.
 */
import { TrackRoutingState } from '@quavella/acp/audio/routing/TrackRoutingState'
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { AcknowledgeEntries } from '@quavella/acp/history/AcknowledgeEntries'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { LoadProject, SetProjectVersion } from '@quavella/acp/project_management/commands/projectCommands'
import { RemoveTrack } from '@quavella/acp/project_management/commands/trackCommands'
import { failToSave } from '@quavella/acp/sync/failToSave'
import {
  EndSaveFailure,
  type SaveFailure,
  SetCutOff,
  SetPresentUserIds,
  SetSaveFailure,
  SyncState,
  syncInterpreter,
  syncInvariant,
} from '@quavella/acp/sync/SyncState'
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { SetUser, type User } from '@quavella/acp/user/UserState'
import type { Command } from '@quavella/freedux/Command'
import { JournalEntry, Originator } from '@quavella/freedux/JournalEntry'
import { Slice } from '@quavella/freedux/Slice'
import { AccessDeniedException } from '@quavella/qapirequest/ApiException'
import { OfflineException } from '@quavella/qapirequest/RemoteException'
import { Preset } from '@quavella/qproject/presets/Preset'
import { TrackType } from '@quavella/qproject/TrackType'
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { DynamicSizeSheet } from '../../ui/modal/Modal.ts'
import { ModalHost } from '../../ui/modal/ModalHost.tsx'
import { closeModals, openModal } from '../../ui/modal/showModal.ts'
import { CollaboratorSlice } from '../collaboration/CollaboratorState.ts'
import { CompositionAreaSlice } from '../workspace/CompositionAreaState.ts'
import { selectTrack } from '../workspace/composition_area_commands.ts'
import { SyncFailureService } from './SyncFailureService.tsx'

/**
 * Brings the sync state with its own interpreter and invariant into the store, so that the tests
 * cause failures by command instead of feeding the service a made-up stream.
 */
class Saving extends Slice {
  override readonly subStates = [SyncState.empty, new AudioState(), TrackRoutingState.empty]
  override readonly interpreters = [syncInterpreter]
  override readonly invariants = [syncInvariant]
}

const error = new OfflineException({ message: '', uri: '', statusCode: 0 })

async function open() {
  const { store } = await createHistoryStore(
    new Saving(),
    new CompositionAreaSlice(),
    new CollaboratorSlice(),
  )
  // The id is a number here and text in the cookie and among the present users. The service turns
  // it into text before it compares, so 7 matches '7'.
  await store.perform(new SetUser({ id: 7 } as User))
  const messages: string[] = []
  // Adds the message before anything is awaited, so a test can look at the list right after it has
  // advanced the clock. The returned function hides nothing: how long a message counts as unread
  // is up to the service's own timer.
  const showSnackBar = async (message: string) => {
    messages.push(message)
    return () => {}
  }
  const go = vi.fn(async () => {})
  // This is looked at before the cookie. If it were true, the warning about changes at risk would
  // replace the messages on waiting, logging out and other users.
  const lifecycleService = { isAnythingAtRisk: false }
  const sessionCookies: { userId: string | undefined } = { userId: '7' }
  const snackBarService = { showSnackBar, hideCurrentSnackBar: () => {} }
  // Without takes, nothing is appended to the title of the dialog about a lost project.
  const takeKeeper = { hasTakes: async () => false }
  new SyncFailureService({
    lifecycleService,
    router: { go },
    sessionCookies,
    snackBarService,
    store,
    takeKeeper,
  }).start()
  const screen = await render(<ModalHost />)
  const fail = (edits: SaveFailure['edits']) =>
    store.perform(new SetSaveFailure({ projectId: 'p', error, edits }))
  const press = (name: string) => screen.getByRole('button', { name }).click()
  return { store, messages, go, screen, sessionCookies, fail, press }
}

afterEach(() => vi.useRealTimers())

test('edits that wait are mentioned when that lasts, and again when they are saved', async () => {
  // RxJS schedules its timers with setInterval and reads the time from Date, so these are enough
  // to control the service's delays. setTimeout stays real for whatever has to be awaited
  // meanwhile.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  const { store, messages, fail } = await open()
  await fail('waiting')
  vi.advanceTimersByTime(2000)
  await store.perform(new EndSaveFailure('p'))
  // The end of the failure passes the debounce after 3000 of these, but nobody was told that edits
  // wait, so there is nothing to take back.
  vi.advanceTimersByTime(10_000)
  expect(messages).toEqual([])

  await fail('waiting')
  // Exactly the length of an unnoticed break, counted from this failure and not from the earlier
  // one.
  vi.advanceTimersByTime(3000)
  expect(messages).toEqual([expect.stringContaining("aren't saved online yet")])
  await store.perform(new EndSaveFailure('p'))
  vi.advanceTimersByTime(3000)
  expect(messages.slice(1)).toEqual(['All your changes are saved.'])
})

// The break begins at 0 and the removal is told at 2000, to stay for 5000. The break is due at
// 3000, but is held back until the removal has gone at 7000. Only then is it checked whether edits
// still wait, which decides between the two rows.
test.each([
  ['is over by then', true, []],
  ['goes on', false, [expect.stringContaining("aren't saved online yet")]],
])(
  'a break in the connection that %s waits until the user has read what others removed',
  async (_, isOver, rest) => {
    vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
    const { store, messages, fail } = await open()
    await store.perform(new LoadProject('p'))
    await store.perform(new SetProjectVersion({ version: 1 }), 'local')
    const hear = (sequenceNumber: number, op: Command<unknown>) => {
      // Somebody other than user 7, so that the removal counts as the work of another.
      const originator = new Originator({ userId: 8, name: 'Ben' })
      const id = `entry ${sequenceNumber}`
      const entry = { id, originator, name: '', ops: [op], sequenceNumber, locallyCreated: new Date(0) }
      return store.perform(new AcknowledgeEntries('p', [new JournalEntry(entry)]))
    }
    await hear(1, new AddTrack('Beat', Preset.empty, TrackType.keyboard, { trackId: 'beat' }))
    // The removal then takes away what the user is at.
    await store.perform(selectTrack('beat'))
    await fail('waiting')
    vi.advanceTimersByTime(2000)
    await hear(2, new RemoveTrack({ trackId: 'beat' }))
    await expect.poll(() => messages).toEqual(['Ben removed the track "Beat".'])
    // It is now 6000: the break has been due for a while, but the message on the removal has
    // another 1000 to go.
    vi.advanceTimersByTime(4000)
    expect(messages).toHaveLength(1)
    if (isOver) await store.perform(new EndSaveFailure('p'))
    vi.advanceTimersByTime(4000)
    // The clock advances without a pause for promises. This lets the service count the message as
    // read and then decide on the one it has held back.
    await new Promise((resolve) => setTimeout(resolve))
    expect(messages.slice(1)).toEqual(rest)
  },
)

test('a message waits until no modal is open', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  const { messages, fail } = await open()
  // Two of them, to show that closing one is not enough while another is open.
  const [first, second] = [1, 2].map(() => openModal(new DynamicSizeSheet<void>(() => 'Add drums')))
  await fail('waiting')
  vi.advanceTimersByTime(3000)
  first?.close()
  expect(messages).toEqual([])
  second?.close()
  expect(messages).toEqual([expect.stringContaining("aren't saved online yet")])
})

test.each([
  ['nobody is signed in', undefined, 'You have been logged out.'],
  ['somebody else is signed in', '8', 'Somebody else has logged in on this device.'],
])('nobody hears that the app keeps trying while %s', async (_, userId, message) => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  const { messages, sessionCookies, fail } = await open()
  // Works after the start too, since the cookie is read only when the message is due.
  sessionCookies.userId = userId
  await fail('waiting')
  vi.advanceTimersByTime(3000)
  expect(messages).toEqual([expect.stringContaining(message)])
})

test('nobody who has lost a change hears that all are saved', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  const { store, messages, fail, press } = await open()
  await fail('waiting')
  vi.advanceTimersByTime(3000)
  await fail('refused')
  // Reading the notice clears the failure, which leaves the same state as a successful save. The
  // difference has to come from isWaitingTold, which a refusal resets once it is through the
  // debounce.
  await press('OK')
  await expect.poll(() => store.get(SyncState).saveFailure).toBeUndefined()
  vi.advanceTimersByTime(10_000)
  expect(messages).toEqual([expect.stringContaining("aren't saved online yet")])
})

// With 4000 the loss outlasts the 3000 of an unnoticed break, with 2000 it doesn't. For a user who
// is alone the watched value stays false, however long it lasts. The return of the connection
// brings no message of its own, hence a count of 1 and not 2.
test.each([
  ['others are there', ['7', '8'], 4000, 1],
  ['nobody else is there', ['7'], 4000, 0],
  ['the connection is back in a moment', ['7', '8'], 2000, 0],
])('whoever loses the live connection while %s may hear of it', async (_, userIds, duration, count) => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  const { store, messages } = await open()
  await store.perform(new SetPresentUserIds(new Set(userIds)))
  await store.perform(new SetCutOff(true))
  vi.advanceTimersByTime(duration)
  await store.perform(new SetCutOff(false))
  vi.advanceTimersByTime(10_000)
  expect(messages).toHaveLength(count)
})

test('whoever has left a project on another device hears so where it was open, and nowhere else', async () => {
  const { store, screen, press } = await open()
  // The kind of error chooses the words: a denial says that the user is out of the project, while
  // the offline error used further down leads to the dialog about a deleted one.
  const denial = new AccessDeniedException({ message: '', uri: '', statusCode: 403 })
  const leave = (projectId: string) =>
    store.perform(failToSave({ projectId, error: denial, edits: 'dropped' }))
  await store.perform(new LoadProject('p'))
  await leave('q')
  expect(store.get(SyncState).saveFailure).toBeUndefined()
  await leave('p')
  await expect
    .element(screen.getByRole('dialog', { name: 'You are no longer in this project.' }))
    .toBeVisible()
  await press('OK')
  await expect.poll(() => store.get(SyncState).saveFailure).toBeUndefined()
})

test('what is lost is told until the user has read it', async () => {
  const { store, screen, fail, press, go } = await open()
  await fail('refused')
  const refusal = screen.getByRole('dialog', { name: /^A change couldn't be saved/ })
  await expect.element(refusal).toBeVisible()
  // As when the user is leaving the song.
  closeModals()
  // Closing it from outside doesn't answer 'read', so the service opens it anew and keeps the
  // failure in the state.
  await expect.element(refusal).toBeVisible()
  expect(store.get(SyncState).saveFailure).toBeDefined()
  await store.perform(new LoadProject('p'))
  // Replaces the refusal while its dialog is still open. The OK that follows must not clear this
  // newer failure, whose own dialog waits its turn.
  await store.perform(failToSave({ projectId: 'p', error, edits: 'dropped' }))
  await press('OK')
  await expect.element(screen.getByRole('dialog', { name: /^This project has been deleted/ })).toBeVisible()
  await press('OK')
  await expect.poll(() => go).toHaveBeenCalledWith('/')
  expect(store.get(SyncState).saveFailure).toBeUndefined()
  // The state changes along the way have queued further looks at the failure. They find none and
  // must open nothing.
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument()
})
