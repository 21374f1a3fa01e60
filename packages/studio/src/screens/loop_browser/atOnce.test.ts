/*
 * Checks that loops added at the same moment by several members of one song all end up in its
 * tempo. Each person has a client of their own, connected to one local test service. choose()
 * brings a person to the point just before adding and returns the last step as a function, so that
 * the test can set off all of them together. After that the test polls what each member has
 * committed, also across an undo and a redo.
 */
import { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { Redo, Undo } from '@quavella/acp/history/historyCommands'
import { LoopsController } from '@quavella/acp/loops/LoopsController'
import { LoopsState } from '@quavella/acp/loops/LoopsState'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { Origins } from '@quavella/qapirequest/Origins'
import { Preset } from '@quavella/qproject/presets/Preset'
import type { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { TrackType } from '@quavella/qproject/TrackType'
import { Member } from '@quavella/service/testing/Member'
import { TestProcess } from '@quavella/service/testing/TestProcess'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { addRegionByExample } from '../../song/edit/region_editing.ts'
import { adoptTempoAndKey } from '../../song/loops/adoptTempoAndKey.ts'
import { audioRegionsOf } from '../../song/timestretch/audioRegionsOf.ts'
import { TransportService } from '../../song/transport/TransportService.ts'
import { hurriedClock } from '../../testing/hurriedClock.ts'
import { recording } from '../../testing/studioStore.ts'
import { AnimationValue } from '../../ui/motion/AnimationValue.ts'
import { addLoopToSong } from './addLoopToSong.ts'

const service = new TestProcess()
beforeAll(async () => {
  await service.start()
  // All members run in this process and share these origins, so they are set once, before anybody
  // signs in.
  Origins.web = Origins.storage = `http://localhost:${service.port}`
  Origins.static = `${Origins.web}/static`
})
afterAll(() => service.close())

/** Somebody in an empty song of several people, about to add a loop that they have heard. */
async function choose(name: string, loopName: string) {
  const person = await service.signIn(name)
  service.projects.join('song', person.user.id, '')
  const member = await Member.signIn(person, service.port)
  await member.open('song')
  const { store, platform } = member
  const state = () => store.rootStateStream.value
  await member.until(() => state().get(PresetsState).viewHasBeenLoaded)
  // Looked up again at each poll, as the loops may arrive after the song is open.
  const find = () =>
    state()
      .get(LoopsState)
      .loops.values.find((loop) => loop.name === loopName)
  await member.until(() => find() !== undefined)
  // The wait above has just found the loop, hence the cast.
  const loop = find() as NonNullable<ReturnType<typeof find>>
  const loopsController = platform.getController(LoopsController)
  // Asks for the audio as a preview would, with the loop's adjustment to a song without tracks.
  await loopsController.getAudioLoopData(loop, adoptTempoAndKey(member.project, [], loop))
  // Not called here, so that everybody can be ready before the first one adds. Its preview claims
  // that nothing is heard and its timeline does nothing, which leaves the changes to the song.
  const add = () =>
    addLoopToSong(loop, {
      store,
      loopsController,
      audioController: platform.getController(AudioController),
      transportService: new TransportService(),
      addLoop: new AnimationValue({ clock: hurriedClock }),
      preview: { isPreviewing: () => false, stop: async () => {} },
      timeline: { showTrack() {} },
    })
  return { member, loop, add }
}

/** Loops that were made for another tempo than the song has, or of which a pass doesn't fill the region. */
const findUnfitting = ({ committed }: Member) => {
  // Regions without an ancestor, such as the take recorded below, aren't measured against the
  // tempo.
  const loops = audioRegionsOf(committed).filter(({ region }) => region.data.ancestor)
  // In a song at 98 bpm, a region stretched for 120 doesn't fit, nor does one of length 16 whose
  // data has length 8.
  const fits = ({ data, dataLength, length }: AudioRegion) =>
    data.ancestor?.stretchBpm === committed.bpm && dataLength === length
  return loops.flatMap(({ region }) => (fits(region) ? [] : region.name))
}

test('first loops that several people add at the same moment all get the tempo of the last one', async () => {
  // The project has to exist before choose() lets people join it.
  service.projects.create('song', 'Song', (await service.signIn('owner')).user)
  const loops = { ada: 'Daylight Strings', ben: 'Corner Store Horns', cleo: 'Concrete Drums' }
  const people = await Promise.all(Object.entries(loops).map(([name, loop]) => choose(name, loop)))
  const members = people.map(({ member }) => member)
  // Polled, because changes reach the other members with a delay. Each member must have this many
  // tracks and an empty list of unfitting loops.
  const allFit = (count: number) =>
    expect
      .poll(() => members.map((member) => [member.committed.tracks.size, findUnfitting(member)]))
      .toEqual(members.map(() => [count, []]))

  await Promise.all(people.map(({ add }) => add()))
  // A recording joins the three loops, which makes four tracks.
  const take = recording()
  const sing = new AddTrack('Vocals', Preset.empty, TrackType.vocals, { trackId: 'vocals' })
  await members[0]?.store.perform(sing.andThen(addRegionByExample(take, 'vocals', 'take')), 'persist')
  await allFit(4)
  // The song keeps the tempo that was set last, so the person whose loop has that tempo is taken
  // as the last one.
  const last = people.find(({ loop, member }) => loop.bpm === member.committed.bpm)
  // One undo leaves three tracks and the redo brings back the fourth. At both points the loops
  // must fit the tempo that the song has then.
  for (const [command, count] of [
    [new Undo(), 3],
    [new Redo(), 4],
  ] as const) {
    await last?.member.store.perform(command, 'persist', 'Undo')
    await allFit(count)
  }
  // Fitting the loops must leave the recording alone: every member still has it with its own data.
  for (const { committed } of members) expect(committed.getRegion('take')?.data.id).toBe(take.data.id)
  await Promise.all(members.map((member) => member.close()))
})
