import { ParamFactory } from '@quavella/qparam/ParamFactory'
import { panFactory } from '@quavella/qproject/channels/MixerChannelState'
import { FxDefinition, fx } from '../FxDefinition.ts'
import { share, toggle, volume } from '../paramRows.ts'

export const VolumeFxDefinition = fx('volumefx', 'Volume', 'hidden', {
  volume: { displayName: 'Volume', ...volume(-36, 36, 0) },
  muted: toggle(false),
})

export const NamedVolumeFxDefinition = fx('namedvolumefx', 'Volume', 'hidden', {
  volume: volume(-36, 36, 0),
  muted: toggle(false),
})

export const BalanceFxDefinition = new FxDefinition({
  id: 'balancefx',
  name: 'Balance',
  category: 'hidden',
  params: [ParamFactory.paramOnFactory, panFactory],
})

export const TunerDefinition = fx('tnr', 'Tuner', 'hidden', {})
export const DetailedMeterDefinition = fx('detn', 'Detailed Meter', 'hidden', {})
export const FeedbackDetectorDefinition = fx('fbd', 'fbd', 'hidden', {})
export const SignalPeekFxDefinition = fx('signalpeekfx', 'Signal Peek', 'hidden', {})
export const TracerFxDefinition = fx('tracerfx', 'Tracer', 'hidden', {})

/** The vocal tuner's set of allowed notes: bit 0 is C, bit 11 is B. Takes MIDI pitches or semitones above C. */
export const pitchesToNoteMask = (pitches: Iterable<number>): number =>
  [...pitches].reduce((mask, pitch) => mask | (1 << (((pitch % 12) + 12) % 12)), 0)

const allNotes = 0b1111_1111_1111

/** The pitch correction that one switches on while recording a voice. */
export const VocalTunerFxDefinition = fx('vocaltunerfx', 'Vocal Tuner', 'hidden', {
  notemask: { max: allNotes, value: allNotes },
  strength: share(0.8),
  /** 1 in a major key, 0 in a minor one. */
  prefermajor: { value: 1 },
})
