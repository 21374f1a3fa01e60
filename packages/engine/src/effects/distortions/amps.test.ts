/*
 * Measures the amplifiers from outside, with sines. The tone circuits are compared with calculated
 * gains at three frequencies; whole effects are checked for valves that react to what they have
 * just played and for a loudspeaker that drops the lowest and highest tones.
 */
import { expect, test } from 'vitest'
import {
  americanTones,
  britishTones,
  type Parts,
  ToneCircuit,
  tweedTones,
} from '../../dsp/valves/ToneCircuit.ts'
import { EffectRun } from '../../testing/EffectRun.ts'
import { levelAt, sampleRate, sine } from '../../testing/EngineRun.ts'

type Triple = readonly [number, number, number]

const decibels = (level: number) => 20 * Math.log10(level)

// By the laws of Kirchhoff and Ohm, from the same parts.
test.each<[string, Parts, Triple, Triple]>([
  ['american', americanTones, [0.5, 0.5, 0.5], [-12.7, -20.8, -7.9]],
  ['american', americanTones, [0.9, 0.8, 0.2], [-9.2, -20.5, -13.2]],
  ['british', britishTones, [0.5, 0.5, 0.5], [-2.4, -7.8, -4.6]],
  ['british', britishTones, [0.2, 0.1, 0.9], [-6.8, -10, -2.2]],
  ['tweed', tweedTones, [0.5, 0.5, 0.5], [-3.9, -11, -6.6]],
  ['tweed', tweedTones, [0.9, 0.8, 0.2], [-2.1, -9.6, -8.4]],
])('%s tone controls %o do as their circuit', (_, parts, positions, gains) => {
  ;[80, 500, 3000].forEach((frequency, i) => {
    // A new circuit for each frequency, so no sound of the last one lingers in it.
    const circuit = new ToneCircuit(sampleRate, parts)
    circuit.tune(...positions)
    const [left, right] = [sine(frequency, sampleRate, 1), sine(frequency, sampleRate, 1)]
    circuit.process(left, right, sampleRate)
    // The first half second is left out while the circuit settles. The sine has level 1, so the
    // output level is the gain; the loss given with the parts is taken off before comparing.
    const gain = decibels(levelAt(frequency, left.subarray(sampleRate / 2))) - parts.loss
    expect(Math.abs(gain - (gains[i] as number))).toBeLessThan(0.2)
  })
})

test.each(['guitarampfx', 'guitarampfx2', 'bassampfx4'])(
  'the valves of %s live with what they play',
  (name) => {
    // One run serves all the plays below, since the valves have to remember the earlier ones.
    const run = new EffectRun(name, { drive: 8 })
    const play = (level: number) => run.hear(sine(200, sampleRate / 2, level))[0]
    // 400 Hz is the second harmonic of the 200 Hz played, so this tells how unevenly the two
    // halves of the wave are bent.
    const unevenness = (samples: Float32Array) => decibels(levelAt(400, samples) / levelAt(200, samples))
    // Played and thrown away, so that the next play is measured in a settled state.
    play(0.02)
    const fresh = levelAt(200, play(0.02))
    const loud = play(0.5)
    const worn = play(0.02)
    // At 48000 Hz these are 5 to 20 milliseconds after the loud sound begins, and its last tenth
    // of a second.
    const [attack, settled] = [loud.subarray(240, 960), loud.subarray(-4800)]
    expect(Math.abs(unevenness(attack) - unevenness(settled))).toBeGreaterThan(1)
    const bite = decibels(levelAt(200, attack) / levelAt(200, settled))
    expect(bite).toBeGreaterThan(1.8)
    expect(bite).toBeLessThan(6)
    // The same quiet sound is softer shortly after the loud one, and its end must be back within
    // 0.3 decibels.
    const loss = decibels(levelAt(200, worn.subarray(1920, 2400)) / fresh)
    expect(loss).toBeLessThan(-0.3)
    expect(loss).toBeGreaterThan(-6)
    expect(decibels(levelAt(200, worn.subarray(-4800)) / fresh)).toBeGreaterThan(-0.3)
  },
)

test.each(['guitarampfx', 'guitarampfx2', 'bassampfx2'])(
  'the loudspeaker of %s leaves the ends away',
  (name) => {
    // Each frequency gets a fresh effect and a very quiet sine, which keeps the bending of the
    // valves small.
    const heard = (frequency: number) =>
      levelAt(frequency, new EffectRun(name).hear(sine(frequency, sampleRate, 0.01))[0].subarray(4800))
    expect(decibels(heard(25) / heard(200))).toBeLessThan(-9)
    expect(decibels(heard(12_000) / heard(1000))).toBeLessThan(-30)
  },
)
