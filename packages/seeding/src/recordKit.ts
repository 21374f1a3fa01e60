import type { KeySample } from './keyMaps.ts'
import { type Hit, type Kit, type Pad, padKeys, padPeaks } from './kits.ts'
import { SoundBank } from './SoundBank.ts'
import { normalize, thinOut, trim } from './shaping.ts'

const filePeak = 0.95
/** Up to this velocity the soft recording sounds, where there is one. */
const soft = 0.55
/** What comes before a drum has a twentieth of its force would only make it late. */
const onset = 0.05

const hats: readonly Pad[] = ['closedHat', 'pedalHat', 'openHat']

export async function recordKit(pads: Kit): Promise<KeySample[]> {
  const bank = await SoundBank.open()
  const samples: KeySample[] = []
  // The pads that a track needs first come first.
  for (const pad of Object.keys(padKeys) as Pad[]) samples.push(...samplesOf(pad, await pads[pad](bank, pad)))
  return samples
}

function samplesOf(pad: Pad, hit: Hit): KeySample[] {
  const keys = padKeys[pad]
  const name = pad.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)
  const sample = (sound: Hit['sound']) => ({
    name,
    sound: normalize(thinOut(trim(sound, onset)), filePeak),
    root: keys[1],
    keys,
    volume: 20 * Math.log10(padPeaks[pad] / filePeak),
    isOneShot: true,
    ...(hats.includes(pad) && { group: 'hats' }),
  })
  if (!hit.soft) return [sample(hit.sound)]
  return [
    { ...sample(hit.sound), velocities: [soft, 1] },
    { ...sample(hit.soft), name: `${name}-soft`, velocities: [0, soft] },
  ]
}
