/*
 * Declares the delay and repeater effects, each built once at module load by giving `fx` an id, a
 * name, a category and a record of parameter rows. Most rows spread a helper's range and formatter
 * into an object and add a display name. The `time` and `bpmsync` rows belong together, because
 * the text of the first looks up the value of the second by its key.
 */
import { formatter1, formatterMs } from '@quavella/qparam/formatters'
import type { FxAwareFormatter } from '@quavella/qparam/ParamFactory'
import { highCut, lowCut } from '../cuts.ts'
import { fx } from '../FxDefinition.ts'
import { byLabel, choice, percentage, seconds, share, toggle } from '../paramRows.ts'

/** The switch "bpmsync" says whether the time is in beats or in seconds. */
const timeText: FxAwareFormatter = (value, lookup, tempo) =>
  lookup('bpmsync') === 1 ? tempo.roundDecimalBeatToString(value, { allowZero: false }) : formatterMs(value)

/**
 * One range serves both units: 0.5 reads as a beat value while the switch is on and as half a
 * second otherwise. An effect with this row therefore needs a row keyed `bpmsync` too.
 */
const time = (value: number) => ({
  displayName: 'Time',
  min: 0.05,
  max: 4,
  value,
  fxAwareFormatter: timeText,
})
const bpmSync = { displayName: 'BPM Sync', ...toggle(false) }

export const DelayFxDefinition = fx('delayfx', 'Delay', 'reverb', {
  time: time(0.5),
  mix: { displayName: 'Decay', ...seconds(0, 0.6, 0.3) },
  drywetmix: { displayName: 'Mix', ...share(0.5) },
  lowcut: lowCut(),
  highcut: highCut(),
  bpmsync: bpmSync,
})

export const StereoDelayFxDefinition = fx('stereodelayfx', 'Stereo Delay', 'reverb', {
  mix: { displayName: 'Feedback', ...percentage(0, 0.6, 0.3) },
  time: time(0.468),
  drywetmix: { displayName: 'Mix', ...share(0.5) },
  lowcut: lowCut(),
  highcut: highCut(),
  bpmsync: bpmSync,
})

/**
 * Here the key `mix` is the blend, whereas in `delayfx` it holds the decay and in `stereodelayfx`
 * the feedback. Code that goes by key can't treat the three alike.
 */
export const ModDelayFxDefinition = fx('moddelayfx', 'Mod Delay', 'reverb', {
  mix: { displayName: 'Mix', ...share(0.4) },
  feedback: { displayName: 'Feedback', ...percentage(0, 0.6, 0.3) },
  time: time(0.5),
  brightness: { displayName: 'Brightness', value: 0.3, formatter: formatter1 },
  modulation: { displayName: 'Modulation', ...share(0.5) },
  stereowidth: { displayName: 'Stereo Width', ...share(0) },
  lowcut: lowCut(),
  bpmsync: bpmSync,
})

export const SlapbackFxDefinition = fx('slapbackfx', 'Slapback', 'reverb', {
  mix: share(0.5),
  delay: seconds(0.008, 0.16, 0.1144),
})

/** Note lengths; between two of them the shorter one holds. */
function noteLength(...labels: string[]) {
  // Labels must run from short to long. The start, index 2, is '1/8' for the repeat and '1/2' for
  // the capture, and fewer than three labels would put it above `max`.
  const { max, options } = choice(...labels)
  return { max, value: 2, stepSize: 1, ...byLabel(options, Math.trunc) }
}

export const RepeaterFxDefinition = fx(
  'repeaterfx',
  'Repeater',
  'reverb',
  {
    repeat_size: { displayName: 'Repeat', ...noteLength('1/32', '1/16', '1/8', '1/4', '1/2', '1') },
    capture_interval: { displayName: 'Capture', ...noteLength('1/8', '1/4', '1/2', '1', '2', '4') },
    attack: { displayName: 'Attack', ...seconds(0.0001, 0.1, 0.005) },
    release: { displayName: 'Release', ...seconds(0.0001, 0.1, 0.01) },
    mix: { displayName: 'Mix', ...share(1) },
  },
  { releaseDate: '2026-04-20' },
)
