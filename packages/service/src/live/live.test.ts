/*
 * Runs the apps of several members against a real service on a local port, and checks what one
 * sees of the other: edits, undo, presence, deletion and failures to load. The tests share one
 * studio, so each works on a project id of its own. Changes arrive some time after they are made,
 * which is why nearly every step waits for a condition before the next one builds on it. Spies and
 * the changed Origins.web are put back at the end of a test, because the following ones use the
 * same objects.
 */
import { Redo, Undo } from '@quavella/acp/history/historyCommands'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { LoadProject } from '@quavella/acp/project_management/commands/projectCommands'
import { SetTrackColor } from '@quavella/acp/project_management/commands/trackCommands'
import { SyncController } from '@quavella/acp/sync/SyncSlice'
import { AskAgain, SyncState } from '@quavella/acp/sync/SyncState'
import { Origins } from '@quavella/qapirequest/Origins'
import { Preset } from '@quavella/qproject/presets/Preset'
import { TrackType } from '@quavella/qproject/TrackType'
import { type ChannelDetails, realtimeCalls } from '@quavella/qv_api_client/contract/collaboration'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { LiveCollaborationApi } from '@quavella/qv_api_client/projects/LiveCollaborationApi'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { Projects } from '../projects/Projects.ts'
import { answer503, FaultProxy } from '../testing/FaultProxy.ts'
import { Member } from '../testing/Member.ts'
import { TestStudio } from '../testing/TestStudio.ts'

const studio = new TestStudio()
let port: number

beforeAll(async () => {
  port = Number(new URL(await studio.service.listen({ port: 0 })).port)
  Origins.web = `http://localhost:${port}`
})
afterAll(() => studio.close())

/**
 * The name is also the track id, so a test can look for the track under the name it gave.
 */
const addTrack = (name: string) => new AddTrack(name, Preset.empty, TrackType.loop, { trackId: name })

test('two people edit one project, and see and undo their own work', async () => {
  // The spy is there before anybody connects, so the check at the end covers the messages of the
  // whole test.
  const log = vi.spyOn(console, 'log')
  const [ada, ben] = [await studio.signIn('ada'), await studio.signIn('ben')]
  await ada.post(projectCalls.create.path, { id: 'song', title: 'Song', opData: '[]' })
  new Projects(studio.database).join('song', ben.user.id, '')
  const members = [await Member.signIn(ada, port), await Member.signIn(ben, port)] as const
  const [first, second] = members
  await Promise.all(members.map((member) => member.open('song')))
  expect(second.project.title).toBe('Song')

  // The ids of those present are strings, so the id of a user has to be converted before it is
  // looked up.
  const seenBy = (member: Member) => member.store.get(SyncState).presentUserIds
  await second.until(() => seenBy(second).has(String(ada.user.id)))

  await first.store.perform(addTrack('a'), 'persist', 'Add track')
  await second.until(() => second.project.tracks.has('a'))
  await second.store.perform(new SetTrackColor({ trackId: 'a', color: 'predefined:1' }), 'persist', 'Colour')
  await first.until(() => first.project.tracks.get('a')?.color === 'predefined:1')

  // Ben's colour is the latest edit, yet Ada's undo passes over it and takes back her own. The
  // command gives the name of the edit that was undone.
  expect(await first.store.perform(new Undo(), 'persist', 'Undo')).toBe('Add track')
  await second.until(() => !second.project.tracks.has('a'))
  await first.store.perform(new Redo(), 'persist', 'Redo')
  // The colour was set by Ben before the track went away. Redoing Ada's edit has to bring back the
  // track together with his change to it.
  await second.until(() => second.project.tracks.get('a')?.color === 'predefined:1')
  expect(second.history.undoStack.map(({ name }) => name)).toEqual(['Colour'])

  const isSeen = () => seenBy(second).has(String(ada.user.id))
  // Calling enter gives the function for leaving. Ada thus disappears for Ben while her project
  // stays open, which shows that being present and receiving edits are separate matters.
  const leave = first.platform.getController(SyncController).enter()
  leave()
  await second.until(() => !isSeen())
  // What the others do still comes.
  await second.store.perform(new SetTrackColor({ trackId: 'a', color: 'predefined:2' }), 'persist', 'Colour')
  await first.until(() => first.project.tracks.get('a')?.color === 'predefined:2')
  first.platform.getController(SyncController).enter()
  await second.until(isSeen)
  await first.close()
  await second.until(() => !isSeen())
  await second.close()
  // Read only after Ben has closed the project: a stream that is still observed now would mean
  // that a subscription outlives its member.
  const { connectionStateStream, channelMessageStream, presenceMessageStream } = second.provider
  const streams = [connectionStateStream, channelMessageStream, presenceMessageStream]
  expect(streams.map(({ observed }) => observed)).toEqual([false, false, false])
  // One line for every message that comes would leave no room in the log for what matters.
  expect(log.mock.calls.join()).not.toContain('Received Ably message')
  log.mockRestore()
})

test('whoever has no live connection at first gets one, and the edits of the others', async () => {
  const hal = await studio.signIn('hal')
  await hal.post(projectCalls.create.path, { id: 'shaky', title: '', opData: '[]' })
  // Both members are the same user signed in twice, so nobody has to join the project.
  const [first, second] = [await Member.signIn(hal, port), await Member.signIn(hal, port)] as const
  await first.open('shaky')
  // Set up after the first member has opened the project and just before the second does. Only one
  // call is rejected, and later ones reach the real method, so a second attempt can succeed.
  const getKey = vi.spyOn(LiveCollaborationApi.prototype, 'getKey').mockRejectedValueOnce(new Error('Busy'))
  await second.open('shaky')
  // The edit is made only after a key has been asked for, so the failure is not still to come when
  // the edit is on its way.
  await expect.poll(() => getKey.mock.calls.length).toBeGreaterThan(0)
  await first.store.perform(addTrack('a'), 'persist', 'Add track')
  await second.until(() => second.project.tracks.has('a'))
  getKey.mockRestore()
  await Promise.all([first, second].map((member) => member.close()))
})

test('an edit that cannot be published is saved, and reaches the others', async () => {
  // Keeps the expected error out of the output and counts it at the same time.
  const errors = vi.spyOn(console, 'error').mockReturnValue()
  const fay = await studio.signIn('fay')
  const projectId = 'mute'
  await fay.post(projectCalls.create.path, { id: projectId, title: '', opData: '[]' })
  const members = [await Member.signIn(fay, port), await Member.signIn(fay, port)] as const
  const [first, second] = members
  await Promise.all(members.map((member) => member.open(projectId)))
  const token = (await fay.get(pathTo(realtimeCalls.authenticate.path, { projectId }))).json()
  // Asks the service itself who is on the channel, independently of what the members believe. The
  // token comes from the same service and is good for this project.
  const countPresent = async () => {
    const headers = { authorization: `Bearer ${token}` }
    const url = pathTo(realtimeCalls.channel.path, { projectId })
    const { status }: ChannelDetails = (await fay.request({ method: 'GET', url, headers })).json()
    return status.occupancy.metrics.presenceMembers
  }
  // Both have to be connected before the key is replaced, since this test is about publishing and
  // not about connecting.
  await expect.poll(countPresent).toBe(2)

  // Replaces the key of the channel in the database by a single byte. From here on publishing
  // fails, while saving goes on.
  studio.database.run('UPDATE projects SET channel_key = ? WHERE id = ?', new Uint8Array(1), projectId)
  await first.store.perform(addTrack('a'), 'persist', 'Add track')
  await second.until(() => second.project.tracks.has('a'))
  // The answer may come later than the edit reaches the others.
  await first.until(() => first.history.unacknowledged.length === 0)
  // One edit may lead to one error. It is counted after the edit has been acknowledged, when the
  // attempt to publish is no longer ahead.
  expect(errors).toHaveBeenCalledOnce()
  errors.mockRestore()
  // Nobody has lost the connection through the failed publishing.
  await expect.poll(countPresent).toBe(2)
  await Promise.all(members.map((member) => member.close()))
})

test('a project that is deleted is closed at once for all who have it open, also if they edit nothing', async () => {
  const kai = await studio.signIn('kai')
  await kai.post(projectCalls.create.path, { id: 'gone', title: '', opData: '[]' })
  const members = [await Member.signIn(kai, port), await Member.signIn(kai, port)]
  const sync = (member: Member) => member.store.get(SyncState)
  await Promise.all(members.map((member) => member.open('gone')))
  // Someone being present shows that the live connection stands. Without it, the news of the
  // deletion might have to reach a member in another way.
  await Promise.all(members.map((member) => member.until(() => sync(member).presentUserIds.size > 0)))
  await kai.delete(projectCalls.delete.path, { id: 'gone' })
  await Promise.all(members.map((member) => member.until(() => member.project.id === '')))
  // Neither member has edited anything, and still both are told, with the same failure that
  // reports dropped edits.
  expect(members.map((member) => sync(member).saveFailure?.edits)).toEqual(['dropped', 'dropped'])
  await Promise.all(members.map((member) => member.close()))
})

test('a project that cannot be opened says so, and can be tried again', async () => {
  const visitor = await studio.signIn('eve')
  const member = await Member.signIn(visitor, port)
  const failure = () => member.store.get(SyncState).loadFailure
  // The project does not exist yet. The command finishes without throwing, and the failure shows
  // up in the state some time later, hence the wait.
  await member.store.perform(new LoadProject('late'), 'persist')
  await member.until(() => failure() !== undefined)
  expect(failure()).toMatchObject({ projectId: 'late', error: { name: 'NotFoundException' } })
  // Nobody edits an empty project in its place.
  expect(member.project.id).toBe('')

  await visitor.post(projectCalls.create.path, { id: 'late', title: 'Late', opData: '[]' })
  await member.store.perform(new LoadProject('late'), 'persist')
  // Trying again clears the old failure at once, before it is known whether the project opens this
  // time.
  expect(failure()).toBeUndefined()
  await member.open('late')
  expect(member.project.title).toBe('Late')
  await member.close()
})

test('a project that waits for a service without an answer says so, and opens once there is one', async () => {
  const visitor = await studio.signIn('gil')
  const projectId = 'patient'
  await visitor.post(projectCalls.create.path, { id: projectId, title: 'Patient', opData: '[]' })
  const member = await Member.signIn(visitor, port)
  const failure = () => member.store.get(SyncState).loadFailure
  // The port is passed as a function, and the proxy stands between the app and the service from
  // the moment Origins.web points to it. Signing in happens before that and is not disturbed.
  const proxy = new FaultProxy(() => port)
  const { web } = Origins
  Origins.web = await proxy.listen()
  // The proxy takes faults from this list as requests come, so its length tells whether the app
  // has asked again. The number is far more than the test can use up.
  proxy.faults = Array(100_000).fill(answer503)
  await member.store.perform(new LoadProject(projectId), 'persist')
  await member.until(() => failure() !== undefined)
  expect(failure()).toMatchObject({ projectId, error: { statusCode: 503 } })
  // The next try would come after four seconds.
  const { length } = proxy.faults
  await member.store.perform(new AskAgain())
  // Three seconds are less than the wait until the next regular try, so a shorter list can only
  // come from AskAgain.
  await expect.poll(() => proxy.faults.length, { timeout: 3000 }).toBeLessThan(length)
  // The repeated request was answered with 503 as well, so the failure has to stay visible.
  expect(failure()).toBeDefined()
  // Without faults the proxy lets requests through, and the app has to open the project by itself,
  // with no further command.
  proxy.faults = []
  await member.until(() => member.project.version > 0)
  expect(failure()).toBeUndefined()
  // The address goes back to the service before the proxy closes, so that nothing more is sent to
  // a closed port.
  Origins.web = web
  proxy.close()
  await member.close()
})
