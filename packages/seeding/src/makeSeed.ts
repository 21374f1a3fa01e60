import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { readSeed, type SeedLoop, type SeedPreset, seedFolder } from '@quavella/service/catalogue/Seed'
import { inParallel } from './inParallel.ts'
import { instrumentIds } from './instruments.ts'
import { instrumentFolder } from './keyMaps.ts'
import { allLoops } from './loops/allLoops.ts'
import { recordingNames } from './loops/recordLoop.ts'
import { fetchPackages } from './packages.ts'
import { allPresets } from './presets/allPresets.ts'
import { keepOnly } from './seedFiles.ts'
import { makeSong } from './song/makeSong.ts'

/**
 * Makes what the catalogue brings along: instruments from recordings, presets as loud as each other, loops that are
 * played by them, and the song that newcomers find. Each step can be made alone, and so can single instruments by their
 * ids.
 */
export async function makeSeed(wanted: readonly string[]): Promise<void> {
  const isWanted = (step: string) => wanted.length === 0 || wanted.includes(step)
  fetchPackages()
  await makeInstruments(instrumentIds.filter((id) => isWanted('instruments') || isWanted(id)))
  if (isWanted('presets')) await makePresets()
  if (isWanted('loops')) await makeLoops()
  if (isWanted('recordings')) await makeRecordings()
  if (isWanted('song')) await makeSong(readSeed())
}

async function makeInstruments(ids: readonly string[]) {
  await inParallel(
    'makeInstrument',
    ids.map((id) => [id]),
  )
  const names = instrumentIds
    .toSorted()
    .map((id) => [id, id.charAt(0).toUpperCase() + id.slice(1).replaceAll('-', ' ')])
  const lines = names.map(([id, name]) => `${JSON.stringify(id)}: ${JSON.stringify(name)}`)
  writeFileSync(join(seedFolder, 'instruments.json'), `{\n${lines.join(',\n')}\n}\n`)
  keepOnly(instrumentFolder, instrumentIds)
}

async function makePresets() {
  const lists = new Map<string, readonly SeedPreset[]>()
  for (const [name, drafts] of Object.entries(allPresets)) {
    // Presets of effects are played by those before them.
    const players = [...lists.values()].flat()
    const measured = await inParallel(
      'matchLoudness',
      drafts.map((draft) => [draft, players]),
    )
    lists.set(
      name,
      measured.map(({ preset }) => preset),
    )
  }
  keepOnly(join(seedFolder, 'presets'), writeLists('presets', lists))
}

async function makeLoops() {
  const { presets } = readSeed()
  const lists = new Map<string, readonly SeedLoop[]>()
  for (const [name, drafts] of Object.entries(allLoops)) {
    const loops = await inParallel(
      'levelLoop',
      drafts.map((draft) => [draft, presets]),
    )
    lists.set(name, loops)
  }
  writeLists('loops', lists)
}

/** Loops that are there as audio only. */
async function makeRecordings() {
  const { presets } = readSeed()
  const recorded = await inParallel(
    'recordLoop',
    recordingNames.map((name) => [name, presets]),
  )
  const lists = writeLists('loops', new Map([['recorded', recorded]]))
  const played = Object.keys(allLoops).map((name) => `${name}.json`)
  const files = recorded.map(({ row: [id] }) => `${id}.ogg`)
  keepOnly(join(seedFolder, 'loops'), [...lists, ...played, ...files])
}

/** One entry a line, so that a change shows which ones it changes. Gives the names of the files. */
function writeLists(folder: string, lists: ReadonlyMap<string, readonly object[]>): string[] {
  mkdirSync(join(seedFolder, folder), { recursive: true })
  return Array.from(lists, ([name, entries]) => {
    const lines = entries.map((entry) => JSON.stringify(entry))
    writeFileSync(join(seedFolder, folder, `${name}.json`), `[\n${lines.join(',\n')}\n]\n`)
    return `${name}.json`
  })
}
