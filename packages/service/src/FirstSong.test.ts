/*
 * Follows the first song from the making of an account to its sound, and measures the finished mix
 * on its own. The first test runs a service on a local port, and its steps depend on each other:
 * the port sets the origins, the command line gives the password, the login gives the project
 * list, and the project's id opens the song. The second test needs no service and only reads the
 * mix from the song folder.
 */
import { join } from 'node:path'
import { keyMapDataOf, sampledProfileOf } from '@quavella/acp/sampler/sampledTracks'
import '@quavella/acp/testing/quietLog'
import { decodeAudio } from '@quavella/acp_platform/codecs/decodeAudio'
import { MemoryFiles } from '@quavella/acp_platform/testing/MemoryFiles'
import { decibelsToGain } from '@quavella/engine/dsp/decibels'
import { Origins } from '@quavella/qapirequest/Origins'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { Track } from '@quavella/qproject/tracks/Track'
import { folderCalls } from '@quavella/qv_api_client/contract/projects'
import { afterAll, expect, test } from 'vitest'
import { Accounts } from './accounts/Accounts.ts'
import { readSong, songFolder } from './catalogue/Seed.ts'
import { administer } from './main/administer.ts'
import { loudnessOf, peakOf } from './sound/measuring.ts'
import { playProject } from './sound/playPattern.ts'
import { readSound } from './sound/soundFiles.ts'
import { Member } from './testing/Member.ts'
import { TestStudio } from './testing/TestStudio.ts'

const studio = new TestStudio()
afterAll(() => studio.close())

/** Beats. */
const whereAllPlay = [48, 56] as const

/** Whether everything is there that the track plays. */
const isReady = (track: Track): boolean =>
  track.regions.every(({ data }) => data.isLoaded) &&
  (!sampledProfileOf(track) ||
    keyMapDataOf(track)?.sampleAudioBlobs.values.every((blob) => blob.isPlayable) === true)

test('a new user opens a song of their own, and hears it', async () => {
  // Port 0 lets the system pick a free one, which is then read back from the address.
  const port = Number(new URL(await studio.service.listen({ port: 0 })).port)
  // Origins are shared by the whole process and need the port, so they are set after listening and
  // before the first request.
  Origins.web = Origins.storage = `http://localhost:${port}`
  Origins.static = `${Origins.web}/static`
  const settings = { port, hosts: [], dataFolder: studio.folder, appFolder: '' }
  // Takes the characters that follow "password " in the answer, up to the next space. Without a
  // match, the empty list leaves the password undefined.
  const [password] = /(?<=password )\S+/.exec(await administer(['user', 'ada@example.org'], settings)) ?? []
  const visitor = await studio.visitor()
  await visitor.logIn('ada@example.org', password)
  const [{ projects }] = (await visitor.get(folderCalls.searchSkeleton.path)).json()
  // An array must match in length as well, so this also proves that there is exactly one project.
  expect(projects).toMatchObject([{ title: readSong().title }])
  // The list draws it from this, though nobody has ever left the song.
  const snapshot = await visitor.get(`/api/projectsnapshots/${projects[0].id}/data/latest?maxSequenceNo=100`)
  // Number 2 is the entry with the song's commands, behind the empty one that begins every
  // project.
  expect(snapshot.json()).toMatchObject({ sequenceNo: 2, data: expect.stringContaining('track') })

  const user = new Accounts(studio.database).find('ada') ?? { id: 0 }
  // The test keeps hold of the map behind MemoryFiles, so that it can later fetch the files that
  // the member has loaded.
  const files = new Map<string, Map<string, Blob>>()
  const ada = await Member.signIn(Object.assign(visitor, { user }), port, undefined, new MemoryFiles(files))
  await ada.open(projects[0].id)
  // Asking for the size comes first because every is true for an empty list, which would end the
  // wait before any track has arrived.
  await ada.until(() => ada.project.tracks.size > 0 && ada.project.tracks.values.every(isReady))
  const open = (path: string, blockFrames: number) => {
    // Looks for the path in each folder and takes the first file found.
    const file = [...files.values()].flatMap((folder) => folder.get(path) ?? [])[0]
    return decodeAudio(file as Blob, blockFrames)
  }
  const chorus = await playProject(ada.project, whereAllPlay, open)
  expect(loudnessOf(chorus)).toBeGreaterThan(-16)
  // A peak of 1 is full scale, beyond which the sound would clip.
  expect(peakOf(chorus)).toBeLessThan(1)
  await ada.close()
})

test('the song is as loud and wide in the list as what people stream, and loses nothing on one loudspeaker', async () => {
  const mix = await readSound(join(songFolder, 'mix.mp3'))
  const loudness = loudnessOf(mix)
  expect(loudness).toBeGreaterThan(-15)
  expect(loudness).toBeLessThan(-14)
  // -1 decibel is a peak of about 0.89.
  expect(peakOf(mix)).toBeLessThan(decibelsToGain(-1))
  const [left, right] = mix.channels as [Float32Array, Float32Array]
  const middle = left.map((sample, i) => (sample + (right[i] as number)) / 2)
  const lost = loudness - loudnessOf(new BufferAudioBlob([middle], mix.sampleRate))
  // Losing more than 0.4 shows that the mix has some width, and less than 1 that one loudspeaker
  // still plays nearly all of it.
  expect(lost).toBeGreaterThan(0.4)
  expect(lost).toBeLessThan(1)
})
