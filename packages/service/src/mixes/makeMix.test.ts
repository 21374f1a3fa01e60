/*
 * Mixes a project stored in an old form and listens to the resulting WAV. The helper sets up
 * owner, project, journal, snapshot and one recorded tone, runs makeMix, and reduces the mix to
 * one peak for each of its first three seconds.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { encodeJson, type JsonObject } from '@quavella/qutils/json'
import { afterAll, expect, test } from 'vitest'
import { Contents } from '../content/Contents.ts'
import { StoredFiles } from '../content/StoredFiles.ts'
import { Uploads } from '../content/Uploads.ts'
import { Journal } from '../journal/Journal.ts'
import { Snapshots } from '../journal/Snapshots.ts'
import { Projects } from '../projects/Projects.ts'
import { readSound } from '../sound/soundFiles.ts'
import { makeTone } from '../testing/makeTone.ts'
import { TestStudio } from '../testing/TestStudio.ts'
import { Mixes } from './Mixes.ts'
import { makeMix } from './makeMix.ts'

const studio = new TestStudio()
afterAll(() => studio.close())

const { database, folder } = studio
const files = new StoredFiles(join(folder, 'files'))
const contents = new Contents(database, files, new Uploads(database, files))

/** The loudest sample of each second in the mix of a song that was stored like this. */
async function mix(projectId: string, stored: JsonObject): Promise<number[]> {
  const owner = await studio.createUser(projectId)
  new Projects(database).create(projectId, projectId, owner)
  new Journal(database).begin(projectId, owner, '[]')
  // Stored under number 1, directly in the form given, so that makeMix has to bring it up to date
  // itself.
  new Snapshots(database).keep(projectId, 1, encodeJson(stored))
  // File and content share the name made of project id and "tone"; the data_id in the stored song
  // must match it, as "oldtone" does for the project "old".
  writeFileSync(files.path(`${projectId}tone`), Buffer.from(await (await makeTone()).arrayBuffer()))
  contents.keep({ projectId, kind: 'track', reference: 'x' }, `${projectId}tone`, null)
  await makeMix(projectId, { database, dataFolder: folder, files, contents })
  const mixes = new Mixes(database, folder)
  const { channels, sampleRate } = await readSound(
    join(mixes.folder, `${mixes.newest(projectId)?.files}.wav`),
  )
  const seconds = Array.from({ length: 3 }, (_, second) =>
    channels[0]?.subarray(second * sampleRate, (second + 1) * sampleRate),
  )
  // A second beyond the end has no samples and gives -Infinity, which counts as silence below.
  return seconds.map((samples) => Math.max(...(samples ?? [])))
}

test('a song that an earlier version has stored is mixed, and begins with its pickup', async () => {
  const region = { v: 1, id: 'r', data_id: 'oldtone', start_beat: -1, length: 1, name: '', muted: false }
  const window = { data_start: 0, data_end: 1, fade_in_beats: 0, fade_out_beats: 0 }
  const track = {
    name: 'Vocals',
    instrument_type: 'v',
    index: 0,
    channel_settings: '[]',
    audio_regions: { r: { ...region, ...window }, s: { ...region, ...window, id: 's', start_beat: 1 } },
    note_regions: {},
  }
  // At 60 beats a minute a beat lasts a second. The pickup of one beat moves the start to beat -1,
  // so the region there fills the first second, beat 0 is silent, and the region at beat 1 fills
  // the third.
  const heard = await mix('old', { bpm: 60, pickup: 1, tracks: { a: track } })
  expect(heard.map((level) => level > 0.1)).toEqual([true, false, true])
})
