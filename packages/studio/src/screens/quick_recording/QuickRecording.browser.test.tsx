/*
 * Tests the quick recording button in a real browser, from the press to the region in the new
 * song. `openPage` builds a store, files in memory and mocked services, and renders the button;
 * the helpers then press, wait for levels and count live microphones. Project creation is mocked,
 * so a test has to open the song `idea` itself before a save can finish. Many tests also wait
 * until no lock is held, because a take that was left has to be free before the next visit looks
 * for it.
 */
import { AcknowledgeEntries } from '@quavella/acp/history/AcknowledgeEntries'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { SetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { SetRegionData } from '@quavella/acp/project_management/commands/regionCommands'
import { StorageKey } from '@quavella/acp/storage/StorageApi'
import { SyncState } from '@quavella/acp/sync/SyncState'
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { projectOf } from '@quavella/acp/testing/projectStore'
import { SetUser, type User } from '@quavella/acp/user/UserState'
import { MemoryFiles } from '@quavella/acp_platform/testing/MemoryFiles'
import { Slice } from '@quavella/freedux/Slice'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { Project } from '@quavella/qproject/project/Project'
import { afterEach, beforeEach, expect, type MockInstance, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { PeakDataSlice } from '../../song/peaks/PeakDataState.ts'
import { FoldersSlice, SetFolderSearchSkeletons } from '../../song/projects/FoldersState.ts'
import type { KeptTake } from '../../song/recording/KeptTake.ts'
import type { Take } from '../../song/recording/Take.ts'
import { TakeKeeper } from '../../song/recording/TakeKeeper.ts'
import { watchSessions } from '../../testing/listening.ts'
import { OnTopContext } from '../../ui/router/useRouter.ts'
import { QuickRecordButton } from './QuickRecordButton.tsx'
import type { QuickRecordingNeeds } from './QuickRecordingSession.ts'

class ListPage extends Slice {
  override readonly subStates = [
    SyncState.empty,
    new PresetsState({
      views: PresetsState.empty.views.add('public', [Preset.empty.copy({ id: 'FZ9ueH6lSou5VCuZGPxYtA' })]),
    }),
  ]
}

/**
 * The version matters: the session waits for a project with the right id and a version above 0, so
 * an empty project with version 0 would not let a save go on.
 */
const song = (id: string) => Project.empty.copy({ id, version: 1 })

/**
 * Spied on without a replacement, so the browser still opens its own device. The spy is there for
 * its results, the streams that `listening` looks through.
 */
let getUserMedia: MockInstance<MediaDevices['getUserMedia']>
beforeEach(() => {
  getUserMedia = vi.spyOn(navigator.mediaDevices, 'getUserMedia')
})
afterEach(() => vi.restoreAllMocks())

/** How many microphones are on. */
async function listening() {
  // Goes through all streams that were ever asked for, not just the latest, so a microphone that
  // somebody forgot to stop still counts.
  const streams = await Promise.all(getUserMedia.mock.results.map(({ value }) => value as MediaStream))
  return streams.flatMap((stream) => stream.getTracks()).filter(({ readyState }) => readyState === 'live')
    .length
}

/**
 * The user with id 5 is logged in before the first render. Ideas are kept per user, which is why
 * some tests look for files under `ideas-5`.
 */
async function openPage() {
  const { store } = await createHistoryStore(new ListPage(), new FoldersSlice(), new PeakDataSlice())
  const logIn = (id: number) => store.perform(new SetUser({ id } as User))
  await logIn(5)
  const storageManagerFactory = new MemoryFiles()
  const permissionService = { requestMicrophonePermission: vi.fn(async () => true) }
  // Each project that is created gets the id `idea`, whatever its title. Nothing is put into the
  // store by this.
  const projectListService = {
    createProject: vi.fn(async (_title: string) => 'idea'),
    renameProject: vi.fn(async () => {}),
    refreshFolderSearchSkeletons: vi.fn(async () => {}),
  }
  const services = {
    audioEngineService: { store },
    errorReportingService: { reportException: vi.fn() },
    permissionService,
    projectListService,
    snackBarService: { showSnackBar: vi.fn(), showSnackBarAndReportError: vi.fn() },
    storageManagerFactory,
    takeKeeper: new TakeKeeper({ audioEngineService: { store }, storageManagerFactory }),
  }
  const onSaved = vi.fn()
  // Passing `false` stands for another page that covers this one, while the button stays mounted.
  const list = (isOnTop = true) => (
    <OnTopContext value={isOnTop}>
      <QuickRecordButton services={services as unknown as QuickRecordingNeeds} onSaved={onSaved} />
    </OnTopContext>
  )
  const show = () => render(list())
  const open = (project: Project) => store.perform(new SetProject(project), 'local')
  // An idea in an open song has still to be sent, and its lock would be there in the next test.
  onTestFinished(() => open(Project.empty))
  return { ...services, store, logIn, open, onSaved, list, show, screen: await show() }
}

const record = () => page.getByTestId('quick-record-button-tap-target').click()
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
/**
 * More than nine bars mean that sound blocks have arrived, so there is a writer and a take to
 * keep. Stopping before the first block would lead back to the waiting stage instead of the name
 * field.
 */
const hasLevels = () =>
  expect.poll(() => page.getByTestId('amplitude-row').element().children.length).toBeGreaterThan(9)

test('a microphone that comes after the panel was closed is let go', async () => {
  const { permissionService } = await openPage()
  const permission = Promise.withResolvers<boolean>()
  // Holds back only the first answer. The second recording gets the default one, which is granted
  // at once.
  permissionService.requestMicrophonePermission.mockReturnValueOnce(permission.promise)
  await record()
  await press('Delete')
  // Comes after Delete has cleared the attempt. The first request finds that it is no longer
  // wanted and must not open a microphone beside the second one.
  permission.resolve(true)
  await record()
  await press('Stop recording')
  await expect.poll(listening).toBe(0)
})

test('there is one microphone, however often somebody asks for it while it opens', async () => {
  const { permissionService } = await openPage()
  const permission = Promise.withResolvers<boolean>()
  permissionService.requestMicrophonePermission.mockReturnValue(permission.promise)
  await record()
  // The button still says Start, as no recorder is there yet. The session already has an attempt
  // under way and ignores this press.
  await press('Start recording')
  permission.resolve(true)
  await hasLevels()
  expect(await listening()).toBe(1)
})

test('whoever goes back in the midst of an idea ends it, and can name it', async () => {
  await openPage()
  await record()
  await hasLevels()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('textbox')).toBeVisible()
  // Needs no polling: the session closes the recorder before it shows the name field.
  expect(await listening()).toBe(0)
})

test('an idea ends when another page comes over it, and waits for a name there', async () => {
  const { screen, list } = await openPage()
  await record()
  await hasLevels()
  await screen.rerender(list(false))
  // Covering the page doesn't unmount the button, so it is the effect's cleanup that has to let go
  // of the microphone.
  await expect.poll(listening).toBe(0)
  await expect.poll(async () => (await navigator.locks.query()).held).toEqual([])
  await screen.rerender(list())
  await expect.element(page.getByRole('textbox')).toBeVisible()
})

test('an idea whose page is left waits there for a name, and for nobody else', async () => {
  const expectEnd = watchSessions()
  const { screen, show, logIn } = await openPage()
  const isKept = () => expect.poll(async () => (await navigator.locks.query()).held).toEqual([])
  const name = page.getByRole('textbox')
  await record()
  await hasLevels()
  await screen.unmount()
  expect(await listening()).toBe(0)
  await expectEnd()
  // Two visits, because looking at an idea and leaving again must not use it up.
  for (let visit = 0; visit < 2; visit++) {
    await isKept()
    const { unmount } = await show()
    await expect.element(name).toBeVisible()
    await unmount()
  }
  // Another user on the same device. The idea of user 5 must not be offered, so the press begins a
  // recording instead of meeting a name field.
  await logIn(6)
  await show()
  await record()
  await expect.element(page.getByRole('button', { name: 'Stop recording' })).toBeVisible()
  expect(name.query()).toBeNull()
})

test('an idea that could not be saved waits there under its name', async () => {
  const { screen, show, open, projectListService, snackBarService, onSaved } = await openPage()
  await record()
  await hasLevels()
  await press('Stop recording')
  const name = page.getByRole('textbox')
  await name.fill('Rain on the roof')
  // Fails once, after the title was already written to the kept take. That order is why the name
  // is still known after the page was left.
  projectListService.createProject.mockRejectedValueOnce(new Error('offline'))
  await press('Save')
  await expect.poll(() => snackBarService.showSnackBarAndReportError).toHaveBeenCalled()
  await screen.unmount()
  await expect.poll(async () => (await navigator.locks.query()).held).toEqual([])
  await show()
  await expect.element(name).toHaveValue('Rain on the roof')
  const isAtWork = page.getByRole('progressbar', { includeHidden: true })
  // The idea comes back in the naming stage, not in the saving stage in which it failed.
  expect(isAtWork.query()).toBeNull()
  await press('Save')
  // Creates again rather than renames, since the first try never got a project id.
  await expect.poll(() => projectListService.createProject).toHaveBeenCalledTimes(2)
  await expect.element(isAtWork).toBeVisible()
  // Until now the save waits for the project to load, which keeps the indicator visible. This ends
  // the wait.
  await open(song('idea'))
  await expect.poll(() => onSaved).toHaveBeenCalledWith('idea')
  expect(projectListService.createProject).toHaveBeenLastCalledWith('Rain on the roof')
})

test('a take whose song somebody has deleted becomes an idea, and no other does', async () => {
  const { screen, show, store, takeKeeper, projectListService } = await openPage()
  await screen.unmount()
  // Leaves a take behind as a studio session would, for a song and with a length in seconds by
  // which the test can tell the takes apart.
  const sing = async (projectId: string, seconds: number) => {
    const place = { trackId: 'voice', startPosition: 8, latency: 0 }
    const writer = takeKeeper.begin(projectId, place, 48_000)
    writer.add([new Float32Array(seconds * 48_000)])
    writer.end()
    await writer.reach('placed')
    await writer.leave()
    return writer.id
  }
  const there = await sing('there', 1)
  await sing('deleted', 2)
  const areFree = () => expect.poll(async () => (await navigator.locks.query()).held).toEqual([])
  await areFree()
  const name = page.getByRole('textbox')

  // While the list can't be fetched, nobody knows whether a song is deleted. Both takes have to
  // stay with their songs then.
  projectListService.refreshFolderSearchSkeletons.mockRejectedValue(new Error('offline'))
  const { unmount } = await show()
  // One request for each of the two takes. Checking for the name field earlier would prove
  // nothing, as the search might still be running.
  await expect.poll(() => projectListService.refreshFolderSearchSkeletons.mock.calls.length).toBe(2)
  await areFree()
  expect(name.query()).toBeNull()
  await unmount()

  // Now the list arrives and holds only `there`, so the song `deleted` counts as gone.
  projectListService.refreshFolderSearchSkeletons.mockImplementation(async () => {
    const projects = [{ id: 'there', title: 'There', lastUpdated: new Date() }]
    await store.perform(new SetFolderSearchSkeletons([{ id: 1, name: 'Mine', projects }]))
  })
  const { unmount: leave } = await show()
  await expect.element(name).toBeVisible()
  await leave()
  await areFree()
  const found: [string, number][] = []
  const look = async ({ blob }: Take, { id }: KeptTake) => found.push([id, blob.duration])
  // The empty id stands for ideas without a song. The take of one second is still found under
  // `there`, nothing under `deleted`, and the one of two seconds has moved to the ideas.
  for (const song of ['there', 'deleted', '']) await takeKeeper.recover(song, look)
  expect(found).toEqual([
    [there, 1],
    [expect.any(String), 2],
  ])
})

test('an idea from a deleted song begins its own', async () => {
  const { screen, show, open, store, takeKeeper, onSaved } = await openPage()
  await screen.unmount()
  // A place in the middle of the old song, which the new one must not take over.
  const place = { trackId: 'voice', startPosition: 12, startBeat: 24, before: [], latency: 0 }
  const writer = takeKeeper.begin('deleted', place, 48_000)
  writer.add([new Float32Array(48_000)])
  writer.end()
  await writer.leave()
  await show()
  await press('Save')
  await expect.poll(() => projectOf(store).id).toBe('idea')
  await open(song('idea'))
  await expect.poll(() => onSaved).toHaveBeenCalledWith('idea')
  // The region begins at beat 0 instead of 24. Its 48,000 samples at 48,000 per second last one
  // second, which makes 2 beats at 120 beats per minute.
  expect(projectOf(store).audioRegions).toMatchObject([{ startBeat: 0, length: 2 }])
})

test('a recording whose microphone is gone ends, and keeps what it has', async () => {
  const { snackBarService } = await openPage()
  await record()
  await hasLevels()
  const stream = (await getUserMedia.mock.results[0]?.value) as MediaStream
  // Dispatched by hand, because stopping a track from a script fires no `ended` event.
  for (const track of stream.getTracks()) track.dispatchEvent(new Event('ended'))
  await expect.element(page.getByRole('textbox')).toBeVisible()
  const lost = expect.stringMatching(/disconnected/)
  // Compares the whole list of calls, so a second message about the same loss would fail the test.
  expect(snackBarService.showSnackBar.mock.calls).toEqual([[lost, expect.anything()]])
  expect(await listening()).toBe(0)
})

test('what comes while a phone call has the microphone is left out', async () => {
  await openPage()
  await record()
  await hasLevels()
  const stream = (await getUserMedia.mock.results[0]?.value) as MediaStream
  const [track] = stream.getTracks() as [MediaStreamTrack]
  // Only the property is replaced. The track stays live and goes on delivering sound, which the
  // recorder has to leave out by itself.
  const muted = vi.spyOn(track, 'muted', 'get').mockReturnValue(true)
  const levels = () => page.getByTestId('amplitude-row').element().innerHTML
  const rest = () => new Promise((resolve) => setTimeout(resolve, 200))
  // Lets blocks that were already on their way arrive before the bars are noted. The second rest
  // then shows that no more come.
  await rest()
  const before = levels()
  await rest()
  expect(levels()).toBe(before)
  muted.mockReturnValue(false)
  await expect.poll(levels).not.toBe(before)
  expect(await listening()).toBe(1)
})

test('whoever has refused the microphone learns how to allow it', async () => {
  const { permissionService, snackBarService } = await openPage()
  permissionService.requestMicrophonePermission.mockResolvedValue(false)
  await record()
  await press('Start recording')
  // Two messages for two presses: a refusal clears the attempt, otherwise the second press would
  // be ignored in silence.
  await expect.poll(() => snackBarService.showSnackBar.mock.calls.length).toBe(2)
  const way = expect.objectContaining({ trailing: expect.anything() })
  expect(snackBarService.showSnackBar).toHaveBeenCalledWith(expect.stringMatching(/permission/), way)
})

test('what is left of an idea that cannot be read keeps nobody from recording', async () => {
  const { screen, show, storageManagerFactory, errorReportingService } = await openPage()
  const files = storageManagerFactory.getProjectStorageManager('ideas-5').getFileStorage('project')
  // Broken JSON in place of the description of a take. It is written before the page is shown
  // again, so that the second visit comes upon it.
  await files.write(new StorageKey('takes', 'broken', 'about'), new Blob(['{']))
  await screen.unmount()
  await show()
  // The failure is reported and goes no further; the recording below has to work as usual.
  await expect.poll(() => errorReportingService.reportException.mock.calls.length).toBe(1)
  await record()
  await hasLevels()
})

test('an idea goes into no other song that is opened while it is saved', async () => {
  const { open, store, storageManagerFactory, projectListService, onSaved, snackBarService } =
    await openPage()
  await record()
  await hasLevels()
  await press('Stop recording')
  const storage = storageManagerFactory.getProjectStorageManager('idea')
  // Bound before the spy takes its place, since the mock calls the real method through it.
  const keep = storage.storeAudioBytes.bind(storage)
  // Opens another song at the moment when the audio is being stored, after `idea` was loaded and
  // before the region is added. This happens for the first try only.
  vi.spyOn(storage, 'storeAudioBytes').mockImplementationOnce(async (...audio) => {
    await open(song('other'))
    return keep(...audio)
  })
  await press('Save')
  await expect.poll(() => projectOf(store).id).toBe('idea')
  await open(song('idea'))
  // The session treats the changed song as a failure and returns to naming, with the take and the
  // project id still in hand.
  await expect.poll(() => snackBarService.showSnackBarAndReportError).toHaveBeenCalled()
  expect(projectOf(store)).toMatchObject({ id: 'other', audioRegions: [] })
  expect(onSaved).not.toHaveBeenCalled()
  // Nothing is lost.
  projectListService.refreshFolderSearchSkeletons.mockRejectedValueOnce(new Error('offline'))
  // The second try renames the project it already has. The folder refresh that fails this time is
  // ignored, as the idea is in its song by then.
  await press('Save')
  await open(song('idea'))
  await expect.poll(() => onSaved).toHaveBeenCalledWith('idea')
  // Exactly one region: the failed try has left none behind.
  expect(projectOf(store).audioRegions).toHaveLength(1)
})

test('an idea for which the device has no room is in its song all the same, and stays here until it is sent', async () => {
  const { open, store, storageManagerFactory, onSaved, snackBarService } = await openPage()
  const storage = storageManagerFactory.getProjectStorageManager('idea')
  const full = new DOMException('The quota is exceeded', 'QuotaExceededError')
  // Fails at each call, so the audio never gets into the storage of the song `idea`.
  vi.spyOn(storage, 'storeAudioBytes').mockRejectedValue(full)
  await record()
  await hasLevels()
  await press('Stop recording')
  await press('Save')
  await expect.poll(() => projectOf(store).id).toBe('idea')
  await open(song('idea'))
  await expect.poll(() => onSaved).toHaveBeenCalledWith('idea')
  const told = [expect.stringMatching(/full/), full]
  // The user is told about the full device once, although the save itself counts as done.
  expect(snackBarService.showSnackBarAndReportError.mock.calls).toEqual([told])
  const [region] = projectOf(store).audioRegions
  expect(region?.audioData.blob.memorySize).toBeGreaterThan(0)

  const findIdeas = async () => {
    const files = storageManagerFactory.getProjectStorageManager('ideas-5').getFileStorage('project')
    return (await files.listKeys()).length
  }
  // The copy among the ideas must outlast the save here, as the song has its audio only in memory.
  expect(await findIdeas()).toBeGreaterThan(0)
  const { entries } = store.get(HistoryState)
  // Numbers the entries from 1 upwards, in their order, as if the server had accepted them.
  const numbered = Array.from(entries, (entry, index) => entry.copy({ sequenceNumber: index + 1 }))
  await store.perform(new AcknowledgeEntries('idea', numbered))
  const sent = region?.audioData.setServerId('s1') as AudioData
  const place = { trackId: projectOf(store).tracks.values[0]?.id ?? '', regionId: region?.id ?? '' }
  // Gives the region audio with a server id. With the edits acknowledged and the audio sent, the
  // copy on the device is no longer needed and its files go.
  await store.perform(new SetRegionData({ ...place, data: sent, ignoreOnClientIdMismatch: true }), 'persist')
  await expect.poll(findIdeas).toBe(0)
})
