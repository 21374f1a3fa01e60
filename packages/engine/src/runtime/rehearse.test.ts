/*
 * Runs the rehearsal to its end synchronously, with a supplier that notes each order and release,
 * between two hearings of a sound by twin effects.
 */
import { expect, test } from 'vitest'
import { effectTypes } from '../effects/effectTypes.ts'
import { EffectRun } from '../testing/EffectRun.ts'
import { sampleRate, sine } from '../testing/EngineRun.ts'
import { atOnce } from '../workshop/Supplier.ts'
import { rehearse } from './rehearse.ts'

test('a rehearsal plays every effect to its end, gives its memory back, and leaves no trace in what sounds', () => {
  const [run, other] = [new EffectRun('roomfx', { mix: 1 }), new EffectRun('roomfx', { mix: 1 })]
  const sound = sine(300, sampleRate / 2)
  run.hear(sound)
  other.hear(sound)
  const played = new Set<string>()
  const playedInSongs = new Set<string>()
  const unreleased: string[] = []
  const pieces: (() => void)[] = []
  const supplier: typeof atOnce = {
    order(effect, values, take) {
      played.add(effect)
      // Songs send `on` with their controls, which tells their orders from those for single
      // effects.
      if ('on' in values) playedInSongs.add(effect)
      atOnce.order(effect, values, (stock) => {
        unreleased.push(effect)
        const release = () => void unreleased.splice(unreleased.indexOf(effect), 1)
        take({ ...stock, release })
      })
    },
  }
  rehearse(sampleRate, supplier, (play) => void pieces.push(play))
  // A piece may queue further ones while it runs, so this goes on until none is left.
  for (let piece = pieces.shift(); piece; piece = pieces.shift()) piece()
  expect(played).toEqual(new Set(effectTypes.keys()))
  expect(playedInSongs).toEqual(new Set(['volumefx', 'filterfx', 'slapbackfx', 'w1limiterfx', 'roomfx']))
  // The last song stays open: two tracks with two effects each leave four.
  expect(unreleased).toEqual(['volumefx', 'filterfx', 'volumefx', 'filterfx'])
  expect(run.hear(sound)).toEqual(other.hear(sound))
})
