/*
 * Draws the fronts of small devices in SVG from shared parts such as knobs, lamps and screens.
 * EffectPicture picks a front by its name and sets it into an svg whose viewBox is 96 by 64, so
 * sizes here are units of that box and not pixels. The parts take positions and settings, while
 * their colours come from the classes of the stylesheet. The fronts are elements made once, when
 * the module loads, and the pictures share them. What is written later in a front is painted over
 * what comes before it.
 */
import type { ReactNode } from 'react'
import styles from './EffectPicture.module.css'

/** All are drawn on fronts of 96 × 64. */
interface Place {
  /**
   * The centre of round parts such as knobs, lamps and reels, the left edge of screens and
   * grilles, and the middle of a slider's slot.
   */
  x: number
  /**
   * Counts downwards from the top of the front: the centre of round parts, but the upper edge of
   * screens, grilles and slots.
   */
  y: number
}

/** Turned from 0, left, to 1, right. */
const Knob = ({ x, y, r = 8, turn = 0.5 }: Place & { r?: number; turn?: number }) => (
  <g transform={`translate(${x} ${y})`}>
    <circle className={styles.shade} cy={r / 5} r={r + 0.5} />
    <circle className={styles.rim} r={r} />
    <circle className={styles.cap} r={r * 0.74} />
    <path
      className={styles.pointer}
      d={`M0 ${-r * 0.92}V${-r * 0.4}`}
      transform={`rotate(${270 * turn - 135})`}
    />
  </g>
)

/**
 * Spreads a row of knobs so that the gaps between their centres equal those to both sides of the
 * front. Three turns give steps of 96 / 4, so x is 24, 48 and 72. Five turns give steps of 16,
 * which is why such a row needs a small radius: at 6, a knob with its shade is 13 wide and leaves
 * 3 between neighbours.
 */
const Knobs = ({ y, r = 7, turns }: { y: number; r?: number; turns: readonly number[] }) =>
  turns.map((turn, index) => (
    <Knob key={index} x={(96 / (turns.length + 1)) * (index + 1)} y={y} r={r} turn={turn} />
  ))

/**
 * The place is optional here, unlike for the other parts, because most screens sit at the same
 * spot near the top.
 */
interface ScreenProps extends Partial<Place> {
  /**
   * The usual 76 leaves 10 free on both sides of the front.
   */
  width?: number
  /**
   * The usual 26 ends at y = 35, above knobs at 48. A screen of 34 ends at 43, so the fronts that
   * have one move their knobs down to 53 and make them smaller.
   */
  height?: number
  /** What glows on it. */
  children: ReactNode
}

/**
 * The nested svg gives its children coordinates of their own, counted from the screen's top left
 * corner, so a curve stays put within its screen when that moves. It has no viewBox, so a unit
 * inside is as long as one outside, and a wider screen needs a longer path rather than stretching
 * it. By default a nested svg also cuts off what reaches beyond its edges.
 */
const Screen = ({ x = 10, y = 9, width = 76, height = 26, children }: ScreenProps) => (
  <svg x={x} y={y} width={width} height={height} aria-hidden="true">
    <rect className={styles.screen} width="100%" height="100%" rx="3" />
    {children}
  </svg>
)

/**
 * Takes path data in the coordinates of the Screen around it. A faint line serves as a level or a
 * second curve behind the main one, and has to be written first where it should lie beneath.
 */
const Line = ({ d, faint = false }: { d: string; faint?: boolean }) => (
  <path className={faint ? styles.faint : styles.line} d={d} />
)

/**
 * The wide, nearly transparent circle is a halo around the small bright one, so a lamp needs 4
 * units of room on each side and not 2.
 */
const Lamp = ({ x, y }: Place) => (
  <g className={styles.lamp}>
    <circle cx={x} cy={y} r="4" opacity="0.35" />
    <circle cx={x} cy={y} r="2" />
  </g>
)

/**
 * The shade is half a unit larger than the metal and lies 1.5 lower, so it shows mostly at the
 * bottom. At y = 47 the metal ends at 53.5 and the shade at 55.5.
 */
const FootSwitch = ({ x, y }: Place) => (
  <g>
    <circle className={styles.shade} cx={x} cy={y + 1.5} r="7" />
    <circle className={styles.metal} cx={x} cy={y} r="6.5" />
    <circle className={styles.metalTop} cx={x} cy={y} r="4" />
  </g>
)

/**
 * Here at runs from 0, the bottom of the slot, to 1, its top. As y grows downwards it is turned
 * round, and 2 is taken off because the fader is 4 high and should be centred on its value. With y
 * = 12, height = 40 and at = 0.5, the fader begins at 12 + 20 - 2 = 30 and its middle is at 32.
 */
const Slider = ({ x, y, height, at }: Place & { height: number; at: number }) => (
  <g>
    <path className={styles.slot} d={`M${x} ${y}v${height}`} />
    <rect className={styles.fader} x={x - 2.5} y={y + height * (1 - at) - 2} width="5" height="4" rx="1" />
  </g>
)

/**
 * One path holds all threads, 4 units apart and starting 2 from the left edge; they stop 2 short
 * of the top and the bottom. A width of 80 gives 20 threads. A width of 46 gives 11, the last one
 * at 42, as a part of a step gets no thread.
 */
const Grille = ({ x, y, width, height }: Place & { width: number; height: number }) => (
  <g>
    <rect className={styles.cloth} x={x} y={y} width={width} height={height} rx="3" />
    <path
      className={styles.threads}
      d={Array.from(
        { length: Math.floor(width / 4) },
        (_, i) => `M${x + 2 + 4 * i} ${y + 2}v${height - 4}`,
      ).join('')}
    />
  </g>
)

/**
 * Drawn around its own centre and then moved into place. The three spokes begin on the edge of the
 * hub: the point 3, 1.8 is about 3.5 from the centre, just as the upper one at -3.5 is. They grow
 * with r while the hub keeps its size.
 */
const Reel = ({ x, y, r = 13 }: Place & { r?: number }) => (
  <g transform={`translate(${x} ${y})`}>
    <circle className={styles.rim} r={r} />
    <circle className={styles.tape} r={r - 3.5} />
    <circle className={styles.metalTop} r="3.5" />
    <path
      className={styles.spokes}
      d={`M0-3.5V${-r + 2}M3 1.8l${r * 0.68} ${r * 0.38}M-3 1.8l${-r * 0.68} ${r * 0.38}`}
    />
  </g>
)

/** The fronts of devices, as effects show them. */
export const faceplates = {
  Layout1: (
    <>
      <Screen>
        <Line d="M6 18C14 18 14 8 22 8S30 18 38 18 46 8 54 8 62 18 70 18" />
      </Screen>
      <Knobs y={48} turns={[0.3, 0.65, 0.5]} />
    </>
  ),
  Layout2: (
    <>
      <Grille x={8} y={28} width={80} height={28} />
      <Knobs y={16} r={6} turns={[0.4, 0.7, 0.5, 0.3]} />
      <Lamp x={88} y={9} />
    </>
  ),
  Layout3: (
    <>
      <Knob x={30} y={32} r={14} turn={0.35} />
      <Knob x={66} y={32} r={14} turn={0.7} />
      <Lamp x={48} y={54} />
    </>
  ),
  Layout4: (
    <>
      <Knob x={26} y={32} r={15} turn={0.62} />
      <Screen x={50} y={14} width={36} height={36}>
        <Line d="M5 24H14C20 24 20 10 25 10S29 24 31 28" />
      </Screen>
    </>
  ),
  Layout6: (
    <>
      <Screen>
        <Line faint d="M6 13H70" />
        <Line d="M6 18C16 18 18 6 26 6S36 20 44 20 54 10 70 10" />
      </Screen>
      <Knobs y={48} r={6} turns={[0.2, 0.6, 0.4, 0.8]} />
    </>
  ),
  Layout7: (
    <>
      <Grille x={8} y={8} width={80} height={30} />
      <Knobs y={50} r={6} turns={[0.7, 0.45, 0.55, 0.35, 0.6]} />
    </>
  ),
  Layout8: (
    <>
      <Grille x={42} y={9} width={46} height={46} />
      <Knob x={24} y={20} r={9} turn={0.4} />
      <Knob x={24} y={45} r={9} turn={0.65} />
    </>
  ),
  Layout9: (
    <>
      <Knob x={48} y={32} r={18} turn={0.68} />
      <Lamp x={84} y={12} />
    </>
  ),
  Layout10: [0.5, 0.66, 0.74, 0.6, 0.42, 0.34, 0.44, 0.58, 0.7, 0.64].map((at, index) => (
    <Slider key={index} x={12 + 8 * index} y={12} height={40} at={at} />
  )),
  Layout11: (
    <>
      <rect className={styles.cloth} x="26" y="8" width="44" height="48" rx="5" />
      <path className={styles.threads} d="M32 17h32M32 24h32M32 31h32M32 38h32M32 45h32" />
      <Lamp x={84} y={14} />
      <Knob x={13} y={46} r={6} turn={0.4} />
    </>
  ),
  Layout13: (
    <>
      <Knobs y={20} r={8.5} turns={[0.6, 0.4, 0.75]} />
      <FootSwitch x={48} y={47} />
      <Lamp x={66} y={47} />
    </>
  ),
  'Bit Crusher': (
    <>
      <Screen>
        <Line d="M6 19h6V13h6V7h8v6h6v6h8V13h6V7h8v6h6v6h4" />
      </Screen>
      <Knobs y={48} turns={[0.3, 0.7]} />
    </>
  ),
  Crusher: (
    <>
      <Screen x={10} y={9} width={34} height={46}>
        <path className={styles.glass} d="M10 42V18a7 9 0 0 1 14 0v24z" />
        <Line d="M13 36V22M17 36V17M21 36V22" />
      </Screen>
      <Knob x={66} y={20} r={9} turn={0.7} />
      <Knob x={66} y={45} r={9} turn={0.4} />
    </>
  ),
  'De-Esser': (
    <>
      <Screen>
        <Line faint d="M6 8H42C50 8 50 3 56 3S62 8 70 8" />
        <Line d="M6 13H42C50 13 50 22 56 22S62 13 70 13" />
      </Screen>
      <Knobs y={48} turns={[0.65, 0.5]} />
    </>
  ),
  'Vocal Doubler': (
    <>
      <Screen>
        <Line faint d="M6 17C13 17 13 5 21 5S29 21 38 21 46 5 55 5 63 17 70 17" />
        <Line d="M6 13C16 13 16 8 24 8S32 18 41 18 49 8 58 8 64 13 70 13" />
      </Screen>
      <Knobs y={48} turns={[0.5, 0.75]} />
    </>
  ),
  'Instant Sidechain': (
    <>
      <Screen height={34}>
        <Line d="M6 6V28C16 28 18 8 36 8M38 6V28C48 28 50 8 70 8" />
      </Screen>
      <Knobs y={53} r={5.5} turns={[0.3, 0.6, 0.8]} />
    </>
  ),
  'Juicy Distortion': (
    <>
      <path className={styles.lampFill} d="M48 6C60 22 66 30 66 40a18 18 0 0 1-36 0C30 30 36 22 48 6Z" />
      <Knob x={48} y={40} r={11} turn={0.8} />
      <Knob x={15} y={47} r={6.5} turn={0.5} />
      <Knob x={81} y={47} r={6.5} turn={0.5} />
    </>
  ),
  Limiter: (
    <>
      <Screen height={34}>
        <Line faint d="M6 9H70" />
        <Line d="M6 24C10 24 10 9 15 9h6C26 9 26 26 31 26S36 9 40 9h10C55 9 55 24 60 24S66 18 70 18" />
      </Screen>
      <Knobs y={53} r={5.5} turns={[0.8, 0.4]} />
    </>
  ),
  'Noise Gate': (
    <>
      <Screen>
        <Line faint d="M6 16H70" />
        <Line d="M6 21H20V6H26C30 6 30 12 34 12S38 6 42 6h6V21H70" />
      </Screen>
      <Knobs y={48} turns={[0.25, 0.5, 0.6]} />
    </>
  ),
  'Reverb Pro': (
    <>
      <Screen height={46} width={50}>
        <Line d="M18 34a10 10 0 0 1 14 0" />
        <Line d="M12 27a18 18 0 0 1 26 0" />
        <Line faint d="M7 20a25 25 0 0 1 36 0M3 13a32 32 0 0 1 44 0" />
      </Screen>
      <Knob x={75} y={20} r={8.5} turn={0.7} />
      <Knob x={75} y={44} r={8.5} turn={0.35} />
    </>
  ),
  'Rotary Pro': (
    <>
      <Grille x={8} y={9} width={80} height={46} />
      <Reel x={30} y={32} r={15} />
      <Reel x={67} y={32} r={12} />
    </>
  ),
  'Tape Wobble': (
    <>
      <Reel x={28} y={28} r={17} />
      <Reel x={68} y={28} r={17} />
      <path className={styles.pointer} d="M13 39Q48 66 83 39" fill="none" />
    </>
  ),
  'Visual EQ': (
    <>
      <Screen width={80} x={8} height={46}>
        <Line faint d="M5 23H75" />
        <Line d="M5 33C12 33 14 23 20 23S28 10 35 10 44 30 50 30 60 16 75 14" />
        <g className={styles.lamp}>
          <circle cx="35" cy="10" r="2.5" />
          <circle cx="50" cy="30" r="2.5" />
        </g>
      </Screen>
    </>
  ),
  'Vocal Clarity': (
    <>
      <Screen>
        <Line faint d="M6 19H70" />
        <Line d="M6 19H26C38 19 40 8 70 6" />
      </Screen>
      <Knob x={48} y={49} r={8} turn={0.7} />
    </>
  ),
} satisfies Record<string, ReactNode>

/**
 * The exact names of the fronts. They are known because the object is checked with satisfies; a
 * type annotation of Record would have widened them to string. Renaming or removing a front
 * therefore shows up as a type error wherever its name is still used.
 */
export type EffectImage = keyof typeof faceplates
