/*
 * Drives the loader through a store and a `ResourceSlice`, with small parcels as resources. `load`
 * and `send` hand over the whole list for a project, and the loader decides what begins, goes on
 * or ends. `Parcels` notes what begins and leaves it pending until the test settles it or the
 * loader aborts it; outcomes are then read from `ResourcesState`. `beforeEach` makes the shared
 * variables anew and opens project `a`. Checks poll for what is still to come, while `rest` gives
 * time to show that nothing more happens.
 */
import { empty } from '@quavella/freedux/Command'
import type { Store } from '@quavella/freedux/Store'
import { AccessDeniedException, NotFoundException } from '@quavella/qapirequest/ApiException'
import { HttpClient } from '@quavella/qapirequest/HttpClient'
import { answerFrom } from '@quavella/qapirequest/testing/answerFrom'
import { Log } from '@quavella/qlogger/Log'
import { spell } from '@quavella/qutils/breathe'
import { valueData } from '@quavella/qutils/data'
import { ForeverTaskRetry, NoTaskRetry, type TaskRetry } from '@quavella/qutils/TaskRetry'
import { IoDownloadClient } from '@quavella/qv_api_client/content/IoDownloadClient'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { LoadProject, SetProjectVersion } from '../project_management/commands/projectCommands.ts'
import { RemoveTrack } from '../project_management/commands/trackCommands.ts'
import { createHistoryStore } from '../testing/historyStore.ts'
import { MemoryStorage } from '../testing/MemoryStorage.ts'
import { SetUser, type User } from '../user/UserState.ts'
import type { DownloadKind, Transfer, UploadKind } from './ResourceKind.ts'
import { ResourceSlice } from './ResourceSlice.ts'
import { ResourcesState } from './ResourcesState.ts'
import { audioDataRetry } from './resourceRetries.ts'

type State = 'wanted' | 'here' | 'lost' | 'sent'

/**
 * A parcel that is `here` is loaded but dirty, so it still has to be uploaded; `sent` is loaded
 * and no longer dirty. `wanted` and `lost` are neither.
 */
class Parcel extends valueData<{ id: string; state: State; serverId?: string }>() {
  get isLoaded(): boolean {
    return this.state === 'here' || this.state === 'sent'
  }
  get isDirty(): boolean {
    return this.state === 'here'
  }
}

const parcel = (id: string, state: State = 'wanted') => new Parcel({ id, state })

/** Parcels whose transfers end when the test says so. */
class Parcels implements DownloadKind<Parcel>, UploadKind<Parcel> {
  readonly type = Parcel
  /**
   * Only the id is written. Reading gives a parcel that is `here`, thus dirty, so what comes back
   * from the device is due for upload again.
   */
  readonly keptForm = {
    name: 'parcels',
    codec: { write: ({ id }: Parcel) => id, read: (json: unknown) => parcel(String(json), 'here') },
  }
  downloadRetry: TaskRetry = new NoTaskRetry()
  uploadRetry: TaskRetry = new NoTaskRetry()
  readonly begun: string[] = []
  /**
   * Holds the latest transfer for each id. When one begins anew, `finish` settles the new one and
   * no longer reaches the old.
   */
  readonly running = new Map<string, PromiseWithResolvers<Parcel>>()
  readonly onDevice = new Set<string>()
  /** Full devices refuse. */
  writeToStorage = async (_: Transfer<Parcel>): Promise<void> => {}
  findInStorage?: Required<DownloadKind<Parcel>>['findInStorage']

  /**
   * Changes nothing in the project, so these tests see outcomes in `ResourcesState` alone.
   */
  toCommand = () => empty
  markFailed = ({ id }: Parcel) => parcel(id, 'lost')
  download = (transfer: Transfer<Parcel>) => this.begin(transfer)
  upload = (transfer: Transfer<Parcel>) => this.begin(transfer)

  async readFromStorage({ resource: { id } }: Transfer<Parcel>) {
    return this.onDevice.has(id) ? parcel(id, 'here') : undefined
  }

  /**
   * An abort rejects with an ordinary error, as a cancelled request would. The loader has to tell
   * from the signal that this is no failure.
   */
  private begin({ resource, signal }: Transfer<Parcel>): Promise<Parcel> {
    this.begun.push(resource.id)
    const outcome = Promise.withResolvers<Parcel>()
    signal.addEventListener('abort', () => outcome.reject(new Error('Cancelled')))
    this.running.set(resource.id, outcome)
    return outcome.promise
  }
}

let parcels: Parcels
let store: Store
let slice: ResourceSlice
let device: MemoryStorage
const known = () =>
  Object.fromEntries(
    store.rootStateStream.value
      .get(ResourcesState)
      .resources.values.map((resource) => [resource.id, (resource as Parcel).state]),
  )
const open = (projectId: string) => store.perform(new LoadProject(projectId), 'persist')
const load = (projectId: string, ...ids: readonly string[]) =>
  slice.loader.setPendingDownloads(
    parcels,
    projectId,
    ids.map((id) => parcel(id)),
  )
const send = (projectId: string, ...ids: readonly string[]) =>
  slice.loader.setPendingUploads(
    parcels,
    projectId,
    ids.map((id) => parcel(id, 'here')),
  )
const finish = async (id: string, state: State) => parcels.running.get(id)?.resolve(parcel(id, state))
/** On a busy machine one may overtake another. */
const begun = () => parcels.begun.toSorted()
/** Long enough for outcomes to reach the store. */
const rest = () => new Promise((resolve) => setTimeout(resolve, 100))

beforeEach(async () => {
  parcels = new Parcels()
  device = new MemoryStorage()
  // The project's storage can be an empty object because `Parcels` never touches it: its files are
  // just the ids in `onDevice`. `device` is where the kept forms are written.
  slice = new ResourceSlice({ getProjectStorageManager: () => ({}) as never }, device)
  ;({ store } = await createHistoryStore(slice))
  await open('a')
})
afterEach(() => slice.dispose())

test('each resource is fetched once, and one that is lost keeps nothing back', async () => {
  // Starts at -1 because subscribing already gives the present state once. The 1 at the end
  // therefore means that the success of `x` and the failure of `y` reached the store in a single
  // change.
  let changes = -1
  parcels.onDevice.add('kept')
  load('a', 'kept', 'x', 'y')
  load('a', 'kept', 'x', 'y')
  await expect.poll(known).toEqual({ kept: 'here' })
  const subscription = store.stateStream(ResourcesState).subscribe(() => changes++)
  load('a', 'kept', 'x', 'y')
  await expect.poll(begun).toEqual(['x', 'y'])
  finish('x', 'here')
  parcels.running.get('y')?.reject(new Error('Broken'))
  await expect.poll(known).toEqual({ kept: 'here', x: 'here', y: 'lost' })
  subscription.unsubscribe()
  expect(begun()).toEqual(['x', 'y'])
  expect(changes).toBe(1)
  expect(Log.history.join()).toContain('WARN   ResourceLoaderService Download failed for y Error: Broken')
})

test('what one look at the device finds is not read, and a look that fails costs nothing', async () => {
  const read = vi.spyOn(parcels, 'readFromStorage')
  // The look answers in the order of the list, with `undefined` for `y`. So only `y` is read by
  // itself, and then downloaded.
  parcels.findInStorage = async (wanted) =>
    wanted.map(({ id }) => (id === 'x' ? parcel(id, 'here') : undefined))
  load('a', 'x', 'y')
  await expect.poll(known).toEqual({ x: 'here' })
  await expect.poll(() => parcels.begun).toEqual(['y'])
  expect(read.mock.calls.map(([{ resource }]) => resource.id)).toEqual(['y'])

  // With the look failing, `z` is still found by reading it alone. `x` is off the list by now but
  // stays known, since leaving the list ends transfers and not results.
  parcels.findInStorage = () => Promise.reject(new Error('No device'))
  parcels.onDevice.add('z')
  load('a', 'y', 'z')
  await expect.poll(known).toEqual({ x: 'here', z: 'here' })
})

test('what is no longer wanted is ended, and begins anew when it is wanted again', async () => {
  load('a', 'x')
  await expect.poll(() => parcels.begun).toEqual(['x'])
  // The empty list aborts the first download, so the next call finds nothing under way and begins
  // a second.
  load('a')
  load('a', 'x')
  await expect.poll(() => parcels.begun).toEqual(['x', 'x'])
  finish('x', 'here')
  await expect.poll(known).toEqual({ x: 'here' })
})

test('what is looked for in vain is fetched from where others say that it lies', async () => {
  load('a', 'x')
  await expect.poll(() => parcels.begun).toEqual(['x'])
  const told = [parcel('x').copy({ serverId: 's1' })]
  slice.loader.setPendingDownloads(parcels, 'a', told)
  // The first call replaces the running download, because `s1` is an address that it does not
  // have. The second brings the same address and changes nothing, hence two beginnings and not
  // three.
  slice.loader.setPendingDownloads(parcels, 'a', told)
  await expect.poll(() => parcels.begun).toEqual(['x', 'x'])
  finish('x', 'here')
  await expect.poll(known).toEqual({ x: 'here' })
})

test('the page has its turn before many downloads begin', async () => {
  // It has just had one, when the store was made.
  await new Promise((resolve) => setTimeout(resolve, 2 * spell))
  // Stays `undefined` if the message never arrives, so the 0 expected below also proves that it
  // did.
  let begunBefore: number | undefined
  const { port1: touch, port2: finger } = new MessageChannel()
  touch.onmessage = () => {
    begunBefore = parcels.begun.length
    touch.close()
  }
  finger.postMessage('a touch')
  load('a', 'x', 'y', 'z')
  await expect.poll(begun).toEqual(['x', 'y', 'z'])
  expect(begunBefore).toBe(0)
})

test('what waits goes in the order of the latest list', async () => {
  Object.assign(parcels, { downloadsAtOnce: 3 })
  const read = vi.spyOn(parcels, 'readFromStorage')
  const ids = Array.from({ length: 40 }, (_, index) => `${index}`)
  load('a', ...ids)
  await expect.poll(begun).toEqual(['0', '1', '2'])
  // `new` stands twice and counts where it comes first, so the order is now `new`, 39, 38 and so
  // on. The three under way keep their slots; once they finish, exactly those three follow.
  load('a', 'new', ...ids.toReversed(), 'new')
  // What was looked for on the device waits for its download.
  await expect.poll(() => read.mock.calls.length).toBe(41)
  for (const id of begun()) finish(id, 'here')
  await expect.poll(begun).toEqual(['0', '1', '2', '38', '39', 'new'])
})

test('another project keeps uploads going, but takes in nothing that is not its own', async () => {
  send('a', 'x', 'y')
  load('a', 'z')
  await expect.poll(known).toEqual({ x: 'here', y: 'here' })
  await open('b')
  // Empty lists for `b` say nothing about the uploads of `a`, which go on. Their outcomes must not
  // show up while `b` is open.
  load('b')
  send('b')
  expect(known()).toEqual({})
  finish('x', 'sent')
  await rest()
  expect(known()).toEqual({})

  await open('a')
  // The upload of `y` is still under way, so asking again joins it. After it has ended, the last
  // `send` offers a dirty `y` once more, yet it is not sent twice.
  send('a', 'y')
  finish('y', 'sent')
  await expect.poll(known).toEqual({ y: 'sent' })
  send('a', 'y')
  await rest()
  expect(begun()).toEqual(['x', 'y', 'z'])
})

test('what one user has made waits until that user is back', async () => {
  slice.loader.resumeUploads(parcels)
  const signIn = (id: number) => store.perform(new SetUser({ id } as User))
  await signIn(1)
  send('a', 'x', 'y')
  await expect.poll(begun).toEqual(['x', 'y'])
  finish('x', 'sent')
  await expect.poll(known).toEqual({ x: 'sent', y: 'here' })
  await signIn(2)
  // The second user's project lists nothing to send, which must not cost the first user the kept
  // `y`.
  send('a')
  await signIn(1)
  // Nobody has called `send` for `y` again: it begins from its kept form as soon as its user is
  // back. `x` was sent and does not return.
  await expect.poll(begun).toEqual(['x', 'y', 'y'])
  finish('y', 'sent')
  await expect.poll(() => device.texts.size).toBe(0)
})

/** So many edits wait for the service; the last one brings in `id`. */
async function editOffline(count: number, id: string): Promise<void> {
  // Counts down, so that a count of 50 with `y` removes the tracks 50 to 2 and then `y`.
  for (let left = count; left > 0; left--) {
    const edit = new RemoveTrack({ trackId: left === 1 ? id : `${left}` })
    await store.perform(edit, 'persist', 'Edit')
  }
}

test('what is made is kept after its files, unless it is undone before anybody can know of it', async () => {
  await store.perform(new SetUser({ id: 1 } as User))
  const files = Promise.withResolvers<void>()
  parcels.writeToStorage = () => files.promise
  const isAtRisk = () => slice.loader.isAnythingAtRisk
  await editOffline(50, 'y')
  await editOffline(1, 'x')
  await store.perform(new SetProjectVersion({ version: 1 }))
  send('a', 'x', 'y')
  await rest()
  // While the files are still being written there is no kept form yet, so closing the app now
  // would lose the parcels.
  expect([device.texts.size, isAtRisk()]).toEqual([0, true])
  // Both leave the list before their files are written. Only `y` is kept all the same, since
  // others may know of its edit already; `x` is dropped without a trace.
  send('a')
  files.resolve()
  await expect.poll(isAtRisk).toBe(false)
  expect([...device.texts.keys()]).toEqual([expect.stringMatching(/y$/)])

  // When the files cannot be written, the uploads begin nevertheless. `z` is at risk until it is
  // sent, while `y` still has its kept form from before, the one text left at the end.
  parcels.writeToStorage = () => Promise.reject(new Error('Full'))
  send('a', 'y', 'z')
  await expect.poll(begun).toEqual(['y', 'z'])
  expect(isAtRisk()).toBe(true)
  finish('z', 'sent')
  await expect.poll(isAtRisk).toBe(false)
  expect(device.texts.size).toBe(1)
})

test('what a project can take later is sent again, and nothing goes to one that is deleted', async () => {
  parcels.uploadRetry = new ForeverTaskRetry({ delay: 1, maxDelay: 1 })
  await store.perform(new SetUser({ id: 1 } as User))
  // Both errors carry the same details, so nothing but their class can make the difference between
  // trying again and giving up.
  const details = { message: '', uri: '', statusCode: 0 }
  send('a', 'x')
  await expect.poll(() => parcels.begun).toEqual(['x'])
  parcels.running.get('x')?.reject(new AccessDeniedException(details))
  await expect.poll(() => parcels.begun).toEqual(['x', 'x'])
  expect(device.texts.size).toBe(1)
  // This one is final: the kept form goes as well, or the upload would come back with the next
  // start.
  parcels.running.get('x')?.reject(new NotFoundException(details))
  await expect.poll(() => device.texts.size).toBe(0)
  await rest()
  expect(parcels.begun).toEqual(['x', 'x'])
})

// The last one: it leaves the clock ahead of its time.
test('downloads that hang soon let others through, and get longer the next time', async () => {
  const asked: string[] = []
  const origin = await answerFrom(({ url = '' }, response) => {
    asked.push(url.slice(1))
    // Requests for `hangs` never get an answer, so only a time limit or an abort can end them.
    if (!url.startsWith('/hangs')) response.end('here')
  })
  const downloads = new IoDownloadClient(new HttpClient())
  Object.assign(parcels, { downloadsAtOnce: 3, downloadRetry: audioDataRetry.download })
  parcels.download = async ({ resource: { id }, signal }) => {
    await downloads.download('text', `${origin}/${id}`, { cancelToken: signal })
    return parcel(id, 'here')
  }
  // The clock also moves along with real time, so that short waits still end between the jumps
  // below.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'], shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
  const hanging = ['hangs1', 'hangs2', 'hangs3']
  // The hanging ones come first and fill all three slots, so `x` and `y` can begin only when these
  // give way.
  load('a', ...hanging, 'x', 'y')
  await expect.poll(() => asked.toSorted()).toEqual(hanging)
  await vi.advanceTimersByTimeAsync(8000)
  await expect.poll(known).toEqual({ x: 'here', y: 'here' })
  // Three that hang, then `x` and `y`, then the same three again make 8 requests.
  await expect.poll(() => asked.length).toBe(8)
  await vi.advanceTimersByTimeAsync(12_000)
  // Another 12 seconds bring no ninth request, so the second try is given more time than the
  // first, which had ended within 8.
  expect(asked.length).toBe(8)
})
