/*
 * Checks that renderMix turns down songs that are far too long before it writes anything, by
 * moving one region of a real song far back.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { readSong } from '../catalogue/Seed.ts'
import { readEntry, replayJournal } from '../journal/replayJournal.ts'
import { renderMix } from './renderMix.ts'

test('a region that somebody has left hours behind the others fills no disk, and keeps no processor busy', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quavella-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const author = { id: 1, username: 'ada', firstName: 'Ada', lastName: '' }
  const opData = JSON.stringify(readSong().commands)
  const entry = readEntry({ clientUuid: 'a', name: '', opData, number: 1, created: 0, author })
  const song = await replayJournal('song', undefined, [entry])
  const [region] = song.noteRegions
  if (!region) throw new Error('The song has no notes')
  // Only this region is moved, and the end of the last region decides the length.
  const render = (startBeat: number) =>
    renderMix(song.modifyRegions([region.copy({ startBeat })]), join(folder, 'mix'))
  // At 120 beats a minute, 9e6 beats last 4.5 million seconds; at 350,000 bytes each, that asks
  // for about 1.6 TB.
  await expect(render(9e6)).rejects.toMatchObject({ code: 'ENOSPC' })
  // Five hours fit on most disks, but in no WAV file: that shows at once, and not when all of it has been played.
  await expect(render(5 * 60 * song.bpm)).rejects.toThrow('no WAV file')
  // Both refusals come before the draft is opened.
  expect(readdirSync(folder)).toEqual([])
})
