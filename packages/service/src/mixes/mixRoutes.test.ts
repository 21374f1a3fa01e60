import { keyMapDataOf, sampledProfileOf } from '@quavella/acp/sampler/sampledTracks'
import { decodeAudio } from '@quavella/acp_platform/codecs/decodeAudio'
import { MemoryFiles } from '@quavella/acp_platform/testing/MemoryFiles'
import { Origins } from '@quavella/qapirequest/Origins'
import type { Track } from '@quavella/qproject/tracks/Track'
import { mixCalls, snapshotCalls } from '@quavella/qv_api_client/contract/journal'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { folderCalls, projectCalls } from '@quavella/qv_api_client/contract/projects'
import { afterAll, expect, test } from 'vitest'
import { FirstSong } from '../projects/FirstSong.ts'
import { playProject } from '../sound/playPattern.ts'
import { collect } from '../sound/soundFiles.ts'
import { Member } from '../testing/Member.ts'
import { TestStudio, type Visitor } from '../testing/TestStudio.ts'

const studio = new TestStudio()
afterAll(() => studio.close())

async function singer(name: string) {
  const visitor = await studio.signIn(name)
  new FirstSong(studio.database, studio.folder).give(visitor.user)
  const [{ projects }] = (await visitor.get(folderCalls.searchSkeleton.path)).json()
  return { visitor, projectId: projects[0].id as string }
}

const describe = async (visitor: Visitor, id: string, view: 'my' | 'mixStatus') =>
  (await visitor.get(projectCalls.project.path, { id, view })).json()

const urlOf = async (visitor: Visitor, projectId: string, format: string): Promise<URL> => {
  const answer = await visitor.get(pathTo(mixCalls.download.path, { projectId }), { format })
  return new URL(answer.json().url)
}

const isReady = (track: Track): boolean =>
  track.regions.every(({ data }) => data.isLoaded) &&
  (!sampledProfileOf(track) ||
    keyMapDataOf(track)?.sampleAudioBlobs.values.every((blob) => blob.isPlayable) === true)

test('a mix is made when somebody wants it, and sounds as the app plays the song', async () => {
  const port = Number(new URL(await studio.service.listen({ port: 0 })).port)
  Origins.web = Origins.storage = `http://localhost:${port}`
  Origins.static = `${Origins.web}/static`
  const { visitor, projectId } = await singer('ada')
  expect(await describe(visitor, projectId, 'my')).toMatchObject({ mixStatus: 'rendering' })
  const status = async () => (await describe(visitor, projectId, 'mixStatus')).mixStatus
  await expect.poll(status, { timeout: 100_000, interval: 200 }).toBe('ready')
  const { mixDuration } = await describe(visitor, projectId, 'my')

  const wav = await urlOf(visitor, projectId, 'wav')
  expect(wav.searchParams.get('response-content-disposition')).toContain("UTF-8''")
  const file = await visitor.get(wav.pathname)
  expect(file.headers['content-type']).toBe('audio/wav')
  const mix = await collect(await decodeAudio(new Blob([new Uint8Array(file.rawPayload)]), 2 ** 16))
  expect(mix.duration).toBeCloseTo(mixDuration, 3)

  const files = new Map<string, Map<string, Blob>>()
  const member = await Member.signIn(visitor, port, undefined, new MemoryFiles(files))
  await member.open(projectId)
  await member.until(() => member.project.tracks.size > 0 && member.project.tracks.values.every(isReady))
  const open = (path: string, blockFrames: number) => {
    const found = [...files.values()].flatMap((folder) => folder.get(path) ?? [])[0]
    return decodeAudio(found as Blob, blockFrames)
  }
  const ends = member.project.tracks.values.flatMap(({ regions }) => regions.map(({ endBeat }) => endBeat))
  const heard = await playProject(member.project, [0, Math.max(...ends)], open)
  await member.close()
  let difference = 0
  for (const [channel, samples] of heard.channels.entries()) {
    for (const [frame, sample] of samples.entries())
      difference = Math.max(difference, Math.abs(sample - (mix.channels[channel]?.[frame] ?? 0)))
  }
  // What would be too loud for a loudspeaker is turned down a little.
  expect(difference).toBeLessThan(0.001)
}, 200_000)

test('members get pieces of each format, and nobody else', async () => {
  const { visitor, projectId } = await singer('ben')
  await visitor.post(pathTo(snapshotCalls.makeLatest.path, { projectId }))
  const status = async () => (await describe(visitor, projectId, 'mixStatus')).mixStatus
  await expect.poll(status, { timeout: 100_000, interval: 200 }).toBe('ready')
  const stranger = await studio.signIn('eve')
  for (const [format, beginning] of [
    ['wav', 'RIFF'],
    ['ogg', 'OggS'],
    ['mp3', /^(ID3|\xff)/],
  ] as const) {
    const { pathname } = await urlOf(visitor, projectId, format)
    const piece = await visitor.request({ method: 'GET', url: pathname, headers: { range: 'bytes=0-9' } })
    expect(piece.statusCode).toBe(206)
    expect(piece.rawPayload.toString('latin1')).toMatch(beginning)
    expect((await stranger.get(pathname)).statusCode).toBe(403)
  }
}, 200_000)
