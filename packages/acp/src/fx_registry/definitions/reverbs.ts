/*
 * Declares the room, algorithmic, 3D and convolution reverbs through `fx`, along with a table of
 * presets for Reverb Pro. One entry of that table also supplies the starting values of the Reverb
 * Pro parameters, so the table has to be built before that definition.
 */
import { formatterFromMinMaxPercent0, formatterPosition } from '@quavella/qparam/formatters'
import { highCut, lowCut } from '../cuts.ts'
import { fx } from '../FxDefinition.ts'
import { choice, share } from '../paramRows.ts'

/**
 * `value` follows the spread to start at index 7, 'Big Plate'. The value is the label's place in
 * the list, so inserting or moving a label changes what existing numbers select.
 */
export const RoomFxDefinition = fx('roomfx', 'Reverb', 'reverb', {
  level: share(0.16),
  type: {
    ...choice(
      'Medium Room',
      'Church',
      'Close Room',
      'Wide Room',
      'Hallway',
      'Small Plate',
      'Medium Plate',
      'Big Plate',
      'Rich Plate',
      'Medium Spring',
      'Big Spring',
    ),
    value: 7,
  },
  mix: share(0.5),
  lowcut: lowCut(387),
  highcut: highCut(),
})

/**
 * Six of the arguments are plain numbers, so the compiler won't notice two swapped ones. Mind that
 * the high cut comes before the low cut: 'Perfecter Short' has 5960 and then 270.
 */
const preset = (
  name: string,
  damp: number,
  highcut: number,
  lowcut: number,
  mix: number,
  room: number,
  width: number,
) => ({ name, damp, highcut, lowcut, mix, room, width })

/** @public For screens that offer them beside the defaults. */
export const reverbProPresets = {
  perfectedshort: preset('Perfecter Short', 0.16, 5960, 270, 0.3, 0.15, 0.8),
  perfectedlonger: preset('Perfecter Longer', 0, 20_000, 165, 0.35, 0.6, 0.8),
  vocalstarter: preset('Vocal Starter', 0.3, 12_980, 90, 0.04, 0.93, 1),
  saturnvox: preset('Saturn Vox', 0.3, 12_785, 285, 0.29, 0.9, 0.65),
  adlibsi: preset('Ad Libs I', 0.9, 3425, 600, 1, 0.3, 1),
  adlibsii: preset('Ad Libs II', 0.96, 3230, 600, 0.98, 0.9, 1),
  raproom: preset('Rap Room', 0.95, 4205, 165, 0.1, 0, 0.1),
  reverbforeffect: preset('Reverb for effect', 0.25, 13_175, 120, 0.333, 0.98, 1),
  itsaroom: preset("It's a room", 0.38, 5960, 90, 0.5, 0.6, 0.3),
  ontheotherside: preset('On the other side', 0.4, 3035, 555, 1, 0.38, 0.1),
}

/**
 * Editing this preset also changes how a new Reverb Pro starts. Its room of 0.9 must stay within
 * the maximum of 0.99, and reads as 91 %, being measured against that maximum.
 */
const { saturnvox } = reverbProPresets

export const ReverbProFxDefinition = fx(
  'reverbprofx',
  'Reverb Pro',
  'reverb',
  {
    mix: { displayName: 'Mix', ...share(saturnvox.mix), stepSize: 0.01 },
    room: {
      displayName: 'Room',
      max: 0.99,
      value: saturnvox.room,
      formatter: formatterFromMinMaxPercent0(0, 0.99),
      stepSize: 0.01,
    },
    damp: { displayName: 'Damp', ...share(saturnvox.damp), stepSize: 0.01 },
    width: { displayName: 'Width', ...share(saturnvox.width), stepSize: 0.01 },
    highcut: highCut(saturnvox.highcut),
    lowcut: lowCut(saturnvox.lowcut),
  },
  { releaseDate: '2025-02-24' },
)

export const ThreeDeeFxDefinition = fx('threedeefx', '3D', 'reverb', {
  // The range goes one past the last pattern.
  type: { ...choice('Near', 'Far', 'Above', 'Below'), max: 4 },
  position: { max: 360, value: 180, formatter: formatterPosition },
})

/**
 * Wet and dry are two independent levels here, not one blend.
 */
export const ConvolverFxDefinition = fx('convolverfx', 'convolver', 'hidden', {
  wet: share(0.25),
  dry: share(1),
  highpass: { min: 20, max: 500, value: 20 },
  // 0 is a church, the only one there is.
  impulse: {},
})
