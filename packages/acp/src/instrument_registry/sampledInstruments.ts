/*
 * Lists the parameters of the two engines that play samples. Both hand over the same
 * getUpdatedInstrumentData, so incoming data doesn't simply replace the old as it does by default.
 * The rows for gain, velocity and octaves are shared, and a change to one reaches both engines.
 */
import { paramSlope40s, paramSlopeExpFrom } from '@quavella/qparam/ParamSlope'
import { Engine } from '@quavella/qproject/instruments/Engine'
import { glideBeats, rate, seconds, toggle } from '../fx_registry/paramRows.ts'
import { getUpdatedInstrumentData } from './KeyMapDataProcessor.ts'
import { SoftwareInstrumentDefinition } from './SoftwareInstrumentDefinition.ts'

const gain = { min: -18, max: 18 }
const velocitySensitivity = { max: 60, value: 40 }
/**
 * getTrackOctaveOffset finds this parameter by the name octavetranspose and rounds its value: 1.6
 * counts as 2 octaves and moves notes up 24 semitones.
 */
const octaves = { min: -2, max: 2 }

/**
 * Each slope stands after the spread, so that it wins over one that seconds might bring.
 */
export const Sampler1Definition = new SoftwareInstrumentDefinition(
  Engine.sampler1,
  {
    gain,
    ampattack: { ...seconds(0, 40, 0), slope: paramSlope40s },
    ampdecay: { ...seconds(0, 40, 0), slope: paramSlope40s },
    ampsustain: { value: 1, slope: paramSlopeExpFrom(1, 2) },
    amprelease: { ...seconds(0, 8, 0.03), slope: paramSlope40s },
    velsens: velocitySensitivity,
    spread: { max: 0.03 },
    transposable: toggle(true),
    velfilterenv: { max: 60 },
    velfilterfreq: rate(440, 10_000, 880),
    velfilterkbt: { value: 1 },
    expdecay: {},
    lineardecayandrelease: toggle(false),
    octavetranspose: octaves,
  },
  getUpdatedInstrumentData,
)

export const Bass808Definition = new SoftwareInstrumentDefinition(
  Engine.bass808,
  {
    gain,
    ampattack: { ...seconds(0, 2, 0), slope: paramSlopeExpFrom(0.01, 1) },
    amprelease: { ...seconds(0, 4, 0.03), slope: paramSlopeExpFrom(0.01, 4) },
    velsens: velocitySensitivity,
    portamentotimebeats: glideBeats,
    octavetranspose: octaves,
    disableretrigger: toggle(false),
    legatoforlooping: toggle(true),
  },
  getUpdatedInstrumentData,
)
