import { acousticAmp, bassAmps, guitarAmps, preamps, sixtiesBassAmp, toneStacks, vocalAmp } from './amps.ts'
import { autoPan } from './autoPan.ts'
import { autoWah } from './autoWah.ts'
import { balance } from './balance.ts'
import { bassShaper } from './bassShaper.ts'
import { bitcrusher } from './bitcrusher.ts'
import { brighter } from './brighter.ts'
import { chorus, organChorus, stereoChorus } from './choruses.ts'
import { clipper } from './clipper.ts'
import { clipperPro } from './clipperPro.ts'
import { compressorOne } from './compressorOne.ts'
import { compressorTwo } from './compressorTwo.ts'
import type { ControlledEffectType } from './controlledEffect.ts'
import { convolver } from './convolver.ts'
import { cutFilter } from './cutFilter.ts'
import { deEsser } from './deEsser.ts'
import { delay, stereoDelay } from './delays.ts'
import { doubler } from './doubler.ts'
import { dynamicsCompressor } from './dynamicsCompressor.ts'
import { envelopeFilter } from './envelopeFilter.ts'
import { equalizer } from './equalizer.ts'
import { flanger } from './flanger.ts'
import { hardClipper } from './hardClipper.ts'
import { hardLimiter } from './hardLimiter.ts'
import { instantSidechain } from './instantSidechain.ts'
import { karaoke } from './karaoke.ts'
import { limiter } from './limiter.ts'
import { modDelay } from './modDelay.ts'
import { noiseGate } from './noiseGate.ts'
import { parametricEqualizer } from './parametricEqualizer.ts'
import { bigFuzz, classicDistortion, fuzz, juicyDistortion, overdrive } from './pedals.ts'
import { phaser } from './phaser.ts'
import { pitchShifter } from './pitchShifter.ts'
import { repeater } from './repeater.ts'
import { reverbPro } from './reverbPro.ts'
import { room } from './room.ts'
import { rotary, rotaryPro } from './rotary.ts'
import { slapback } from './slapback.ts'
import { slicer } from './slicer.ts'
import { softLimiter } from './softLimiter.ts'
import { spaceShifter } from './spaceShifter.ts'
import { stereoSpreader } from './stereoSpreader.ts'
import { stereoUtility } from './stereoUtility.ts'
import { sweep } from './sweep.ts'
import { tapeWobble } from './tapeWobble.ts'
import { threeDee } from './threeDee.ts'
import { tremolo } from './tremolo.ts'
import { twoBandEqualizer } from './twoBandEqualizer.ts'
import { valveSaturation } from './valveSaturation.ts'
import { vibrato } from './vibrato.ts'
import { visualEqualizer } from './visualEqualizer.ts'
import { vocalClarity } from './vocalClarity.ts'
import { vocalTuner } from './vocalTuner.ts'
import { mutableVolume, namedVolume, volume } from './volumes.ts'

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
