import { loudnessOf } from '@quavella/service/sound/measuring'
import type { KeySample } from './keyMaps.ts'
import { type Hit, type Kit, keyOf, type Pad, padNames, pads } from './pads.ts'
import { SoundBank } from './SoundBank.ts'
import { cut, normalize, thinOut, trim } from './shaping.ts'

const filePeak = 0.95
/** What comes before a drum has a twentieth of its force would only make it late. */
const onset = 0.05
/** By then the ear knows how loud a stroke was. */
const heardSeconds = 0.4

const hats: readonly Pad[] = ['closedHat', 'pedalHat', 'openHat']

export async function recordKit(kit: Kit): Promise<KeySample[]> {
  const bank = await SoundBank.open()
  const samples: KeySample[] = []
  // The pads that a track needs first come first.
  for (const pad of padNames) samples.push(...samplesOf(pad, await kit[pad](bank, pad)))
  return samples
}

/** All strokes of a drum are equally loud: how much softer a soft one is, the player decides. */
function samplesOf(
  pad: Pad,
  { strokes, root = keyOf(pad), loudness, place = pads[pad].place }: Hit,
): KeySample[] {
  const name = pad.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)
  const sounds = strokes.map((stroke) => normalize(thinOut(trim(stroke, onset)), filePeak))
  const heard = sounds.map((sound) => loudnessOf(cut(sound, 0, heardSeconds)))
  const byPeak = 20 * Math.log10(pads[pad].peak / filePeak)
  const goal = loudness ?? (heard.at(-1) as number) + byPeak
  const border = (i: number) => Number((i / sounds.length).toFixed(2))
  const samples = sounds.map((sound, i) => ({
    name: i === sounds.length - 1 ? name : `${name}-${i + 1}`,
    sound,
    root,
    keys: pads[pad].keys,
    velocities: [border(i), border(i + 1)] as const,
    volume: goal - (heard[i] as number),
    isOneShot: true,
    ...(place !== 0.5 && { pan: place }),
    ...(hats.includes(pad) && { group: 'hats' }),
  }))
  // Hard ones are played most.
  return samples.reverse()
}
