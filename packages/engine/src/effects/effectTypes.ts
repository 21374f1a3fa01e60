/*
 * Gathers the effect types into one list and turns that list into a map from which an effect is
 * fetched by name. The modules export either a single type or, in the case of bass amps, guitar
 * amps, preamps and tone stacks, an array that is spread into the list. An effect is therefore
 * reachable only once it is both imported here and listed. The map is built a single time, when
 * the module is first loaded, and keeps the order of the list, which is also the order in which
 * the benchmark of each effect walks through its keys.
 */
import type { ControlledEffectType } from './controlledEffect.ts'
import {
  acousticAmp,
  bassAmps,
  guitarAmps,
  preamps,
  sixtiesBassAmp,
  toneStacks,
  vocalAmp,
} from './distortions/amps.ts'
import { bitcrusher } from './distortions/bitcrusher.ts'
import { clipper } from './distortions/clipper.ts'
import { clipperPro } from './distortions/clipperPro.ts'
import { hardClipper } from './distortions/hardClipper.ts'
import { bigFuzz, classicDistortion, fuzz, juicyDistortion, overdrive } from './distortions/pedals.ts'
import { valveSaturation } from './distortions/valveSaturation.ts'
import { compressorOne } from './dynamics/compressorOne.ts'
import { compressorTwo } from './dynamics/compressorTwo.ts'
import { deEsser } from './dynamics/deEsser.ts'
import { dynamicsCompressor } from './dynamics/dynamicsCompressor.ts'
import { hardLimiter } from './dynamics/hardLimiter.ts'
import { limiter } from './dynamics/limiter.ts'
import { noiseGate } from './dynamics/noiseGate.ts'
import { softLimiter } from './dynamics/softLimiter.ts'
import { convolver } from './echoes/convolver.ts'
import { delay, stereoDelay } from './echoes/delays.ts'
import { modDelay } from './echoes/modDelay.ts'
import { repeater } from './echoes/repeater.ts'
import { reverbPro } from './echoes/reverbPro.ts'
import { room } from './echoes/room.ts'
import { slapback } from './echoes/slapback.ts'
import { autoWah } from './filters/autoWah.ts'
import { bassShaper } from './filters/bassShaper.ts'
import { brighter } from './filters/brighter.ts'
import { cutFilter } from './filters/cutFilter.ts'
import { envelopeFilter } from './filters/envelopeFilter.ts'
import { equalizer } from './filters/equalizer.ts'
import { parametricEqualizer } from './filters/parametricEqualizer.ts'
import { sweep } from './filters/sweep.ts'
import { twoBandEqualizer } from './filters/twoBandEqualizer.ts'
import { visualEqualizer } from './filters/visualEqualizer.ts'
import { vocalClarity } from './filters/vocalClarity.ts'
import { autoPan } from './movement/autoPan.ts'
import { chorus, organChorus, stereoChorus } from './movement/choruses.ts'
import { doubler } from './movement/doubler.ts'
import { flanger } from './movement/flanger.ts'
import { phaser } from './movement/phaser.ts'
import { rotary, rotaryPro } from './movement/rotary.ts'
import { tapeWobble } from './movement/tapeWobble.ts'
import { tremolo } from './movement/tremolo.ts'
import { vibrato } from './movement/vibrato.ts'
import { pitchShifter } from './pitch/pitchShifter.ts'
import { spaceShifter } from './pitch/spaceShifter.ts'
import { vocalTuner } from './pitch/vocalTuner.ts'
import { instantSidechain } from './rhythm/instantSidechain.ts'
import { slicer } from './rhythm/slicer.ts'
import { balance } from './stereo/balance.ts'
import { karaoke } from './stereo/karaoke.ts'
import { stereoSpreader } from './stereo/stereoSpreader.ts'
import { stereoUtility } from './stereo/stereoUtility.ts'
import { threeDee } from './stereo/threeDee.ts'
import { mutableVolume, namedVolume, volume } from './stereo/volumes.ts'

/**
 * The key comes from the type's own name, not from the constant listed here: `twoBandEqualizer` is
 * found under `basicampfx` and `cutFilter` under `filterfx`, so renaming a constant changes no
 * lookup, while changing the string breaks the inserts that bear it. The order has no effect on
 * lookups as long as the names differ. Should two types share a name, the map keeps the later one
 * without an error, so a single entry would replace one from the spread arrays above it. The same
 * holds for two amps within one array, so a new name has to be unique across the groups too.
 */
const types: readonly ControlledEffectType[] = [
  ...bassAmps,
  ...guitarAmps,
  ...preamps,
  ...toneStacks,
  acousticAmp,
  autoPan,
  autoWah,
  balance,
  bassShaper,
  bigFuzz,
  bitcrusher,
  brighter,
  chorus,
  classicDistortion,
  clipper,
  clipperPro,
  compressorOne,
  compressorTwo,
  convolver,
  cutFilter,
  deEsser,
  delay,
  doubler,
  dynamicsCompressor,
  envelopeFilter,
  equalizer,
  flanger,
  fuzz,
  hardClipper,
  hardLimiter,
  instantSidechain,
  juicyDistortion,
  karaoke,
  limiter,
  modDelay,
  mutableVolume,
  namedVolume,
  noiseGate,
  organChorus,
  overdrive,
  parametricEqualizer,
  phaser,
  pitchShifter,
  repeater,
  reverbPro,
  room,
  rotary,
  rotaryPro,
  sixtiesBassAmp,
  slapback,
  slicer,
  softLimiter,
  spaceShifter,
  stereoChorus,
  stereoDelay,
  stereoSpreader,
  stereoUtility,
  sweep,
  tapeWobble,
  threeDee,
  tremolo,
  twoBandEqualizer,
  valveSaturation,
  vibrato,
  visualEqualizer,
  vocalAmp,
  vocalClarity,
  vocalTuner,
  volume,
]

/** By the name that an insert bears. An effect that is not listed passes sound through. */
export const effectTypes: ReadonlyMap<string, ControlledEffectType> = new Map(
  types.map((type) => [type.name, type]),
)
