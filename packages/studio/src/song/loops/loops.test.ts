/*
 * Tests searching, recommending and favouriting loops on a project store that is filled through
 * AddLoops. Clients are stubs where a test must steer an answer or its timing, and real ones where
 * the served order or the stored favourites matter. The real ones talk to one app service, started
 * before all tests and closed after them, and the tests that use it sign in as different users.
 */
import { catalogueInterpreter } from '@quavella/acp/catalogues/catalogueState'
import { AddLoops, LoopsState } from '@quavella/acp/loops/LoopsState'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { createProjectStore } from '@quavella/acp/testing/projectStore'
import { SetUser, type User, UserSlice } from '@quavella/acp/user/UserState'
import { Slice } from '@quavella/freedux/Slice'
import { OfflineException } from '@quavella/qapirequest/RemoteException'
import { Ancestor } from '@quavella/qproject/content/Ancestor'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { UserClient } from '../../app/user/UserClient.ts'
import { AppService } from '../../testing/AppService.ts'
import { loopNamed } from '../../testing/loops.ts'
import { notes } from '../../testing/studioStore.ts'
import { addRegionByExample } from '../edit/region_editing.ts'
import { FavouriteLoopsService } from './FavouriteLoopsService.ts'
import { LoopBrowserSlice, SetSelectedTagNames } from './LoopBrowserState.ts'
import { LoopOrderClient } from './LoopOrderClient.ts'
import { LoopRecommendationClient } from './LoopRecommendationClient.ts'
import { LoopRecommendationService } from './LoopRecommendationService.ts'
import { LoopSearchService } from './LoopSearchService.ts'

const service = new AppService()
beforeAll(() => service.start())
afterAll(() => service.close())

/**
 * Just enough of a catalogue for the loop services: the state that they read and the interpreter
 * for AddLoops.
 */
class Catalogue extends Slice {
  override readonly subStates = [LoopsState.empty]
  override readonly interpreters = [catalogueInterpreter(LoopsState, AddLoops)]
}

/**
 * Gives the store twice: bare, to perform commands on, and wrapped in the shape that the services
 * take.
 */
async function openStore(loops: readonly Loop1[]) {
  const store = await createProjectStore(new Catalogue(), new LoopBrowserSlice(), new UserSlice())
  await store.perform(new AddLoops('public', loops))
  return { store, audioEngineService: { store } }
}

const namesOf = (loops: readonly Loop1[]) => loops.map(({ name }) => name)

test('loops are found by parts of words and by all selected tags, in the order for browsing', async () => {
  const { audioEngineService, store } = await openStore([
    loopNamed('Zebra', { tags: ['hip hop', 'drums'] }),
    loopNamed('Hippo', { tags: ['pop', 'drums'], type: 'midi' }),
    loopNamed('Bare'),
    loopNamed('Gone', { status: 'deleted' }),
  ])
  // Only Zebra has a place. The other loops all get 1, the size of the map, and so come after it.
  // The keys work because loopNamed makes the name the id as well.
  const order = vi.fn(async () => new Map([['Zebra', 0]]))
  const search = new LoopSearchService({
    audioEngineService,
    errorReportingService: { reportException: vi.fn() },
    favouriteLoopsService: { favouriteIds: { value: new Set(['Bare']) } as never },
    loopOrderClient: { list: order },
  })
  await search.init()
  // Ordering is asynchronous, so the test waits for the list. Three of the four loops arrive, as
  // the deleted one is dropped.
  await expect.poll(() => search.loops.value.length).toBe(3)
  const find = (query: string, ...tags: string[]) => namesOf(search.search(query, tags))
  expect(find('')[0]).toBe('Zebra')
  expect(find('HIP')).toEqual(['Zebra', 'Hippo'])
  // Both words must be found: Hippo has 'hip' in its name but 'hop' nowhere, while Zebra has both
  // in a tag.
  expect(find('hip hop')).toEqual(['Zebra'])
  expect(find('', 'drums', 'pop')).toEqual(['Hippo'])
  expect(find('', 'drums', 'midi')).toEqual(['Hippo'])
  expect(find('', 'favourites')).toEqual(['Bare'])
  // A name that is no tag filters nothing, so all three loops come back.
  expect(find('', 'no tag').length).toBe(3)

  // From here on the order cannot be fetched, yet a loop added to the catalogue must still turn up
  // in the search.
  order.mockRejectedValue(new OfflineException({ message: '', uri: '', statusCode: 0 }))
  await store.perform(new AddLoops('user', [loopNamed('Mine', { status: 'private' })]))
  await expect.poll(() => find('', 'myloops')).toEqual(['Mine'])
})

test('the service has an order for all its loops, and knows what goes with one', async () => {
  const client = await service.clientOf('olga')
  // The served order supplies ids that the service is sure to know, so the test depends on no
  // particular loop.
  const ids = [...(await new LoopOrderClient(client).list()).keys()]
  const recommended = await new LoopRecommendationClient(client).getRecommendations1(ids.slice(0, 2))
  expect(recommended.length).toBeGreaterThan(0)
  expect(ids).toEqual(expect.arrayContaining([...recommended]))
  expect(recommended).not.toContain(ids[0])
})

test('favourites follow the user to another device, and changes at the same time are all kept', async () => {
  const userClient = new UserClient(await service.clientOf('finn'))
  // Each device has its own store and its own set in memory; what they share is the client and the
  // stored property.
  const devices = await Promise.all(
    [1, 2].map(async () => {
      const { store, audioEngineService } = await openStore([])
      const favourites = new FavouriteLoopsService({ audioEngineService, userClient })
      await favourites.init()
      return { store, favourites, ids: () => [...favourites.favouriteIds.value] }
    }),
  )
  const [phone, tablet] = devices as [(typeof devices)[0], (typeof devices)[0]]
  await phone.favourites.refreshFavouriteLoops()
  expect(phone.ids()).toEqual([])
  // Both toggles start at once. Each writes the whole list, so the second must read only after the
  // first has written, or one of the two would be lost.
  await Promise.all(['b', 'a'].map((name) => phone.favourites.toggleFavouriteLoop(true, loopNamed(name))))
  await tablet.favourites.toggleFavouriteLoop(true, loopNamed('c'))
  await tablet.favourites.toggleFavouriteLoop(false, loopNamed('a'))
  // The phone has not refreshed since its own toggles and still shows a and b. The tablet has read
  // those, added c and taken a away.
  expect([phone.ids(), tablet.ids()]).toEqual([
    ['a', 'b'],
    ['b', 'c'],
  ])
  // A new user id empties the set without a fetch, so one user's favourites do not show for the
  // next.
  await phone.store.perform(new SetUser({ id: 5 } as User))
  expect(phone.ids()).toEqual([])
})

test('a new favourite outlasts an earlier answer that comes late', async () => {
  const { audioEngineService } = await openStore([])
  let stored = '{}'
  // Holds back the first read until the test lets it go; later reads give what is stored.
  const late = Promise.withResolvers<string>()
  const favourites = new FavouriteLoopsService({
    audioEngineService,
    userClient: {
      getUserProperty1: vi.fn(async () => stored).mockReturnValueOnce(late.promise),
      async setUserProperty1(_, value) {
        stored = value
      },
    },
  })
  const refreshed = favourites.refreshFavouriteLoops()
  const changed = favourites.toggleFavouriteLoop(true, loopNamed('a'))
  // Lets pending work run, so that a toggle able to overtake the refresh would do so now. It would
  // then publish a, and the late empty answer would wipe it out.
  await new Promise((resolve) => setTimeout(resolve))
  late.resolve('{}')
  await Promise.all([refreshed, changed])
  expect([...favourites.favouriteIds.value]).toEqual(['a'])
})

test('what the song lacks is recommended first', async () => {
  const loops = [
    loopNamed('used', { tags: ['beat'] }),
    loopNamed('beats', { tags: ['beats', 'pop'] }),
    loopNamed('drums', { tags: ['drums'] }),
    loopNamed('bass', { tags: ['bass', 'pop'] }),
    loopNamed('piano', { tags: ['piano'] }),
  ]
  const { store, audioEngineService } = await openStore(loops)
  // 'gone' is not in the store, so it must drop out of the result.
  const getRecommendations1 = vi.fn(async () => ['gone', 'beats', 'drums', 'bass', 'piano'])
  const service = new LoopRecommendationService({
    audioEngineService,
    loopRecommendationClient: { getRecommendations1 },
  })
  // A song without loops gets nothing and costs no request.
  expect(await service.getLoopRecommendations()).toEqual([])
  expect(getRecommendations1).not.toHaveBeenCalled()

  const track = await store.perform(new AddTrack('', Preset.empty, TrackType.keyboard))
  const ancestor = new Ancestor({ loopId: 'used', shouldNotStretch: false })
  const noteData = NoteData.create('n').copy({ ancestor })
  // Two regions stem from the same loop, whose id must still be sent only once.
  for (const id of ['one', 'two']) {
    await store.perform(addRegionByExample(notes().copy({ noteData }), track.id, id))
  }
  // The song's loop is tagged 'beat', which stands for beats and drums too, so loops with those
  // tags move to the back. Within each half the order of the answer holds.
  expect(namesOf(await service.getLoopRecommendations())).toEqual(['bass', 'piano', 'beats', 'drums'])
  expect(getRecommendations1).toHaveBeenCalledWith(['used'])
  // Only beats and bass carry 'pop'. Bass goes first although the answer names it later, because
  // the song has a beat but no bass.
  await store.perform(new SetSelectedTagNames(['pop']))
  expect(namesOf(await service.getLoopRecommendations())).toEqual(['bass', 'beats'])
})
