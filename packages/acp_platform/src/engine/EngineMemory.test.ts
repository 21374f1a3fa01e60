import {
  type Asked,
  audioRegion,
  channel,
  EngineRun,
  levelAt,
  noteRegion,
  project,
  sine,
} from '@quavella/engine/testing/EngineRun'
import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import type { FlatDifference } from '@quavella/korvane_flat/FlatProject'
import { expect, test } from 'vitest'
import { EngineMemory } from './EngineMemory.ts'

const second = 48000
const runtime = 1
const notes = noteRegion({ notes: Float64Array.of(0, 0.5, 60, 1, 1, 0.5, 64, 1) })
const instrument = { engine: 'synth78', controls: { ampsustain: 1 }, data: '', samples: {} }

/** What a song lives through between two engines. */
const edits: readonly FlatDifference[] = [
  {
    tracks: [
      { id: 1, channel: { volume: -6 } },
      { id: 3, audioRegions: { put: [audioRegion({ id: 5 })], removed: [] } },
    ],
  },
  { tracks: [{ id: 2, instrument: { controls: { ampsustain: 0.5 } } }], master: { volume: 3 } },
  { tracks: [{ id: 1, audioRegions: { put: [audioRegion({ id: 9, startBeat: 1 })], removed: [1] } }] },
  {
    tracks: [
      {
        id: 3,
        channel: { pan: 0 },
        automations: [{ parameter: 'volume', points: Float64Array.of(0, 0, 4, -12) }],
      },
    ],
  },
  { removedTracks: [4], buses: [channel()] },
  { tracks: [{ id: 2, noteRegions: { put: [notes], removed: 'others' } }] },
]

test('another engine goes on with the same sound where the first one was', () => {
  const memory = new EngineMemory()
  const open = () => new EngineRun().audio(1, sine(330, second))
  const first = open()
  const tell = (command: Asked<FlatCommand>) => {
    memory.note({ ...command, transaction: 0 } as FlatCommand)
    first.ask(command)
  }
  tell({ type: 'RuntimeCreate', runtime })
  const regions = { audioRegions: [audioRegion()] }
  tell({ type: 'ProjectLoad', runtime, project: project([regions, { instrument }, {}, regions]) })
  for (const difference of edits) tell({ type: 'ProjectChange', runtime, difference })
  tell({ type: 'TransportSetCycleMode', runtime, enabled: true, startBeat: 0, endBeat: 4 })
  tell({ type: 'TransportSeek', runtime, position: 0.25 })
  tell({ type: 'TransportPlay', runtime })
  first.render(second / 2)
  for (const event of first.events) memory.follow(event)

  const next = open()
  for (const command of [...memory.retell(), ...memory.goOn(0.5)]) next.ask(command)
  const late = (run: EngineRun) => run.render(3 * second).map((side) => side.subarray(2 * second))
  const expected = late(first)
  expect(levelAt(330, expected[0] as Float32Array)).toBeGreaterThan(0.05)
  expect(late(next)).toEqual(expected)
})
