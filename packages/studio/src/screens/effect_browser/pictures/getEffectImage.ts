/*
 * Decides which front and which colours the picture of an effect has. The paints are made once and
 * shared by the entries of a table that is keyed by the effect's id, and an id without an entry
 * gets a plain look. EffectPicture takes the front's name from the result to find the drawing, and
 * turns the paint into styles. The import is of a type alone, so looking up an effect does not
 * load the drawings.
 */
import type { EffectImage } from './faceplates.tsx'

/** The colours of a device: its case from top to bottom, and what glows on it. */
export interface Paint {
  /**
   * The order matters: EffectPicture joins both colours with a comma into a linear gradient, which
   * runs downwards unless told otherwise.
   */
  readonly case: readonly [string, string]
  /**
   * Handed to the stylesheet as the custom property --glow.
   */
  readonly glow: string
}

/**
 * Keeps the palette below to one line for each colour, with the two case colours first and the
 * glow last.
 */
const paint = (top: string, bottom: string, glow: string): Paint => ({ case: [top, bottom], glow })

/**
 * Besides its own entries this is the colour of effects that are not in the table, so changing it
 * changes their look too.
 */
const graphite = paint('#4a4c5c', '#23242d', '#81f7ff')
const coral = paint('#ff9478', '#dc4449', '#ffe08a')
const amber = paint('#ffc766', '#ea8522', '#fff0b8')
const lemon = paint('#ffe584', '#e0ad22', '#fffbe0')
const lime = paint('#b9e570', '#5a9f38', '#f2ffce')
const mint = paint('#84e6c5', '#27937b', '#dcfff3')
const teal = paint('#63d2d8', '#176f83', '#d2fbff')
const sky = paint('#84c8ff', '#2c69cc', '#d8eeff')
const indigo = paint('#9189ff', '#4a3ecf', '#cfe9ff')
const violet = paint('#cba1ff', '#773be8', '#ffe3ff')
const pink = paint('#ffa4ce', '#d23b79', '#fff0a8')
const cream = paint('#f8eedd', '#d3bb95', '#ff8a3d')
const walnut = paint('#b67d55', '#5c3822', '#ffcf70')
/**
 * The three compressors share this paint and are told apart by their fronts: Layout9, Layout4 and
 * Layout1.
 */
const steel = paint('#dde1ea', '#949bb0', '#3ad1ff')

/** What each effect looks like. Effects of one kind share a front, and have their own colours. */
const looks: Readonly<Record<string, readonly [EffectImage, Paint]>> = {
  acousticguitarampfx: ['Layout8', walnut],
  autopanfx: ['Layout4', sky],
  autowahfx: ['Layout11', lime],
  basicampfx: ['Layout3', steel],
  bassampfx: ['Layout2', cream],
  bassampfx2: ['Layout2', graphite],
  bassampfx3: ['Layout2', teal],
  bassampfx4: ['Layout2', coral],
  bassshaperfx: ['Layout1', indigo],
  bigfuzzfx: ['Layout1', amber],
  bitcrusherfx: ['Bit Crusher', graphite],
  brighterfx: ['Layout9', lemon],
  chorusfx: ['Layout3', sky],
  classicdistfx: ['Layout13', amber],
  clipfx: ['Layout13', graphite],
  clipperprofx: ['Layout1', coral],
  compressorfx: ['Layout9', steel],
  compressortwo: ['Layout4', steel],
  deesserfx: ['De-Esser', mint],
  delayfx: ['Layout1', teal],
  doublerfx: ['Vocal Doubler', pink],
  dynamicscompressor: ['Layout1', steel],
  envelopefilterfx: ['Layout1', lime],
  equalizerfx: ['Layout10', graphite],
  filterfx: ['Layout4', mint],
  flangerfx: ['Layout3', violet],
  fuzzfx: ['Layout13', coral],
  guitarampfx: ['Layout7', graphite],
  guitarampfx2: ['Layout7', cream],
  guitarampfx3: ['Layout7', coral],
  guitarampfx4: ['Layout7', teal],
  guitarampfx5: ['Layout7', steel],
  guitarpreamp1: ['Layout9', cream],
  guitarpreamp2: ['Layout9', walnut],
  instantsidechainfx: ['Instant Sidechain', indigo],
  juicydistfx: ['Juicy Distortion', amber],
  karaokefx: ['Layout9', pink],
  moddelayfx: ['Layout6', violet],
  noisegatefx: ['Noise Gate', steel],
  organchorusfx: ['Layout9', walnut],
  overdrivefx: ['Layout13', lime],
  parametricequalizerfx: ['Layout6', steel],
  phaserfx: ['Layout3', amber],
  pitchshifterfx: ['Layout13', violet],
  repeaterfx: ['Layout1', pink],
  reverbprofx: ['Reverb Pro', sky],
  roomfx: ['Layout1', sky],
  rotaryfx: ['Layout9', cream],
  rotaryprofx: ['Rotary Pro', walnut],
  slapbackfx: ['Layout3', coral],
  spaceshifterfx: ['Layout1', violet],
  stereochorusfx: ['Layout3', teal],
  stereodelayfx: ['Layout7', sky],
  stereospreaderfx: ['Layout9', indigo],
  stereoutilityfx: ['Layout1', graphite],
  tapefx: ['Tape Wobble', cream],
  threedeefx: ['Layout9', violet],
  tremolofx: ['Layout8', mint],
  tubesaturationfx: ['Crusher', walnut],
  vibratofx: ['Layout4', coral],
  visualequalizerfx: ['Visual EQ', graphite],
  vocalampfx: ['Layout9', coral],
  vocalclarityfx: ['Vocal Clarity', lemon],
  volume2fx: ['Layout9', graphite],
  volumefx: ['Layout9', graphite],
  w1limiterfx: ['Limiter', coral],
}

/**
 * The id has to match a key exactly, in lower case as they are written. So delayfx gives Layout1
 * in teal, and an id that has no entry gives Layout1 in graphite. The table accepts any string as
 * a key, so no type error tells of an effect that was forgotten; it merely looks plain.
 */
export const getEffectImage = (effectId: string): readonly [EffectImage, Paint] =>
  looks[effectId] ?? ['Layout1', graphite]
