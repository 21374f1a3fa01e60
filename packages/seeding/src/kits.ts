/*
 * Describes drum kits as tables from pads to functions that make their strokes. The strokes come
 * from recordings, from the sound bank, from the drum machine or from struckDrums. Most kits begin
 * with a whole kit, from the bank or the analog one, and spread other parts over it; a later entry
 * replaces an earlier one for the same pad, so the order of the spreads decides what is heard. The
 * makers defined here do their reading, recording and synthesis only when a hit is asked for, not
 * while the table is built.
 */
import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { readSound } from '@quavella/service/sound/soundFiles'
import * as machine from './drumMachine.ts'
import { cc0Sound } from './packages.ts'
import { type Kit, keyOf, type MakeHit, type Pad, padNames } from './pads.ts'
import { cut, fadeOut, normalize, roundOff, speedUp, withoutCancelling, withoutConstant } from './shaping.ts'
import { cymbals, skins, struck } from './struckDrums.ts'

/**
 * Makes a hit from one recording, or from two if `soft` is given, which then comes first in
 * `strokes`. `place` is left out altogether when it isn't given, while a place of 0 would be kept,
 * as the test is for undefined.
 */
const recorded =
  (
    name: string,
    {
      soft,
      speed = 1,
      seconds = 3,
      place,
    }: { soft?: string; speed?: number; seconds?: number; place?: number } = {},
  ): MakeHit =>
  async () => {
    const read = async (file: string) => {
      // The speed is changed before the length is looked at, so `seconds` limits what is heard and
      // not what was recorded.
      const sound = speedUp(withoutCancelling(withoutConstant(await readSound(cc0Sound(file)))), speed)
      // A cut in the middle of a sound would click, so the second half fades: with the usual 3
      // seconds over 1.5, with 0.5 over 0.25. A sound that is short enough keeps its own ending.
      return sound.duration > seconds ? fadeOut(cut(sound, 0, seconds), seconds / 2) : sound
    }
    // Promise.all keeps the order of the list whichever file is read first, so the soft stroke
    // stays ahead of the other.
    const strokes = await Promise.all([...(soft ? [soft] : []), name].map(read))
    return { strokes, ...(place !== undefined && { place }) }
  }

/**
 * How long the sound bank is recorded for pads that ring on. Pads that aren't here get the 1.1
 * seconds in fromBank; recordings from files don't look at this table.
 */
const seconds: Partial<Record<Pad, number>> = {
  crash: 3.2,
  secondCrash: 3.2,
  ride: 2.6,
  china: 2.4,
  bell: 2.4,
  splash: 2,
  openHat: 1.4,
}

/**
 * The two go different ways: `drive` is used up in fromBank, while `loudness` travels on with the
 * hit for whoever records the kit.
 */
interface BankHit {
  /** How far its highest peaks are rounded off. */
  readonly drive?: number
  /** LUFS, where its peak doesn't decide. */
  readonly loudness?: number
}

/** A kit of the sound bank, struck hard: the sampler makes soft notes darker. */
const fromBank =
  (program: number, { drive, ...heard }: BankHit = {}): MakeHit =>
  (bank, pad) => {
    const length = seconds[pad] ?? 1.1
    const key = keyOf(pad)
    // The key is held as long as the recording lasts, so that no release falls into it. A crash
    // takes 3.2 seconds and fades over the last 1.07 or so, a kick 1.1 and about 0.37.
    const sound = bank.record({ program, isDrum: true, key, velocity: 118, held: length, seconds: length })
    const stroke = fadeOut(sound, length / 3)
    // Normalizing comes first, so that the same drive rounds off quiet and loud recordings alike.
    // Without a drive, or with 0, the stroke keeps the level that it was recorded with.
    return { strokes: [drive ? roundOff(normalize(stroke, 1), drive) : stroke], ...heard }
  }

/**
 * Takes a function instead of a sound, so that a hit is synthesized only when its kit is made, and
 * anew each time. There is one stroke for all velocities, and the bank and pad that a MakeHit is
 * called with go unused.
 */
const made =
  (make: () => BufferAudioBlob): MakeHit =>
  () => ({ strokes: [make()] })

/**
 * Only the named pads get a hit, hence the Partial: the result has to be spread over a whole kit.
 * The pad's key and length are looked up later, when fromBank is called with that pad.
 */
const bankParts = (program: number, ...pads: readonly Pad[]): Partial<Kit> =>
  Object.fromEntries(pads.map((pad) => [pad, fromBank(program)]))

/**
 * The cast holds only as long as padNames names every pad; the compiler wouldn't notice one that
 * is missing.
 */
const bankKit = (program: number) => bankParts(program, ...padNames) as Kit

/**
 * Pitches go from the lowest drum to the highest, in the order of `pads`: of 82, 98, 117, 139, 165
 * and 196, the floor tom gets 82 and the top tom 196. The tuple asks for exactly six, which is
 * what the cast to number relies on. All share one decay.
 */
const toms = (pitches: readonly [number, number, number, number, number, number], decay: number) => {
  const pads = ['floorTom', 'lowTom', 'middleTom', 'upperTom', 'highTom', 'topTom'] as const
  return Object.fromEntries(
    pads.map((pad, i) => [pad, made(() => machine.tom({ pitch: pitches[i] as number, decay }))]),
  ) as Pick<Kit, (typeof pads)[number]>
}

/**
 * A whole kit, and the ground on which several others stand. A pad changed here changes in each of
 * them that doesn't replace it: another closed hat would be heard in the analog machine and the
 * electronic kit, but not in the trap kit, which has its own. The tabla set still takes its
 * tambourine, splash and cowbell from here.
 */
const analog: Kit = {
  kick: made(() => machine.kick({ from: 160, to: 47, sweep: 0.018, decay: 0.34, click: 0.18, drive: 1.3 })),
  rim: made(() => machine.rim({})),
  snare: made(() => machine.snare({ pitch: 178, decay: 0.075, rattle: 0.62, rattleDecay: 0.1 })),
  second: made(() => machine.clap({})),
  ...toms([82, 98, 117, 139, 165, 196], 0.24),
  closedHat: made(() => machine.cymbal({ decay: 0.035 })),
  pedalHat: made(() => machine.cymbal({ decay: 0.06 })),
  openHat: made(() => machine.cymbal({ decay: 0.22 })),
  crash: made(() => machine.cymbal({ pitch: 380, decay: 0.6, colour: 5000, air: 0.5 })),
  ride: made(() => machine.cymbal({ pitch: 520, decay: 0.4, colour: 6000, air: 0.15 })),
  china: made(() => machine.cymbal({ pitch: 310, decay: 0.45, colour: 4000, air: 0.6 })),
  bell: made(() => machine.cowbell({ pitch: 1180, decay: 0.3 })),
  secondCrash: made(() => machine.cymbal({ pitch: 450, decay: 0.5, colour: 6000, air: 0.55 })),
  clap: made(() => machine.clap({ decay: 0.16, colour: 1100 })),
  tambourine: made(() => machine.shaker({ decay: 0.05 })),
  splash: made(() => machine.cymbal({ pitch: 600, decay: 0.25, colour: 7000, air: 0.6 })),
  cowbell: made(() => machine.cowbell({})),
}

/** One drum for each hand; the left one is the lower. */
const tabla = (name: string): MakeHit => recorded(name, { place: name.startsWith('tabla_ghe') ? 0.4 : 0.58 })

/** By the ids of their instruments. */
export const kits: Readonly<Record<string, Kit>> = {
  'studio-kit': {
    ...bankKit(8),
    ...struck(skins, 'pearl', { louder: 1 }),
    ...cymbals('pearl'),
    openHat: recorded('drum_cymbal_open'),
  },
  'room-kit': {
    ...bankKit(8),
    ...struck(skins, 'zeppelin', { louder: -6 }),
    ...cymbals('zeppelin'),
  },
  'power-kit': {
    ...bankKit(16),
    ...struck(skins, 'zeppelin', { louder: -4 }),
    ...cymbals('zeppelin'),
    kick: fromBank(16, { drive: 2.2, loudness: -12.7 }),
    snare: fromBank(16, { drive: 2.2, loudness: -14.1 }),
    second: fromBank(16, { drive: 2.2, loudness: -16.3 }),
  },
  'jazz-kit': {
    ...bankKit(32),
    ...struck(skins, 'pearl', { louder: -6, higher: 2 }),
    ...cymbals('zeppelin'),
  },
  'brush-kit': {
    ...bankKit(40),
    ...struck(skins, 'pearl', { louder: -6 }),
    ...cymbals('pearl'),
    snare: fromBank(40, { drive: 4, loudness: -17 }),
    second: fromBank(40, { drive: 3, loudness: -17.5 }),
  },
  'electronic-kit': { ...analog, ...electronicParts() },
  'analog-machine': analog,
  'trap-kit': {
    ...analog,
    kick: made(() => machine.kick({ from: 300, to: 54, sweep: 0.022, decay: 0.15, click: 0.5, drive: 2.2 })),
    snare: made(() =>
      machine.snare({ pitch: 212, decay: 0.055, rattle: 1, rattleDecay: 0.12, colour: 2600 }),
    ),
    second: made(() => machine.clap({ decay: 0.1, colour: 1500 })),
    closedHat: made(() => machine.cymbal({ pitch: 540, decay: 0.022, colour: 9000, air: 0.45 })),
    pedalHat: made(() => machine.cymbal({ pitch: 540, decay: 0.04, colour: 9000, air: 0.45 })),
    openHat: made(() => machine.cymbal({ pitch: 540, decay: 0.16, colour: 8500, air: 0.45 })),
    rim: recorded('perc_snap'),
    clap: recorded('perc_snap2'),
  },
  'house-kit': {
    ...analog,
    kick: made(() => machine.kick({ from: 260, to: 51, sweep: 0.03, decay: 0.19, click: 0.55, drive: 1.9 })),
    snare: made(() => machine.snare({ pitch: 200, rattleDecay: 0.15, colour: 1500 })),
    closedHat: made(() => machine.cymbal({ pitch: 610, decay: 0.04, colour: 8200, air: 0.7 })),
    pedalHat: made(() => machine.cymbal({ pitch: 610, decay: 0.07, colour: 8200, air: 0.7 })),
    openHat: made(() => machine.cymbal({ pitch: 610, decay: 0.2, colour: 7600, air: 0.7 })),
    crash: made(() => machine.cymbal({ pitch: 520, decay: 0.7, colour: 4500, air: 0.8 })),
    ride: made(() => machine.cymbal({ pitch: 700, decay: 0.35, colour: 6500, air: 0.5 })),
    tambourine: recorded('hat_gnu'),
  },
  'club-kit': {
    ...analog,
    kick: recorded('bd_haus'),
    snare: recorded('sn_dolf'),
    second: recorded('sn_dub'),
    closedHat: recorded('hat_hier'),
    pedalHat: recorded('hat_raw'),
    openHat: recorded('hat_cats'),
    rim: recorded('perc_snap2'),
    floorTom: recorded('elec_fuzz_tom', { speed: 0.6 }),
    lowTom: recorded('elec_fuzz_tom', { speed: 0.7 }),
    middleTom: recorded('elec_fuzz_tom', { speed: 0.8 }),
    upperTom: recorded('elec_fuzz_tom', { speed: 0.9 }),
    highTom: recorded('elec_fuzz_tom'),
    topTom: recorded('elec_fuzz_tom', { speed: 1.2 }),
    ride: recorded('elec_cymbal'),
    cowbell: recorded('drum_cowbell'),
    splash: recorded('hat_noiz'),
  },
  'dusty-kit': {
    ...bankKit(8),
    kick: recorded('bd_jazz', { soft: 'drum_bass_soft' }),
    snare: recorded('sn_zome'),
    second: recorded('sn_generic', { speed: 0.9 }),
    rim: recorded('elec_wood', { speed: 1.3 }),
    closedHat: recorded('hat_zild'),
    pedalHat: recorded('hat_bdu'),
    openHat: recorded('hat_psych', { speed: 0.8 }),
    clap: recorded('perc_snap'),
  },
  'techno-kit': {
    ...analog,
    kick: recorded('bd_tek'),
    snare: recorded('elec_hi_snare'),
    second: recorded('elec_filt_snare', { seconds: 0.5 }),
    closedHat: recorded('hat_yosh'),
    pedalHat: recorded('hat_sci'),
    openHat: recorded('hat_noiz'),
    rim: recorded('elec_blip'),
    bell: recorded('elec_bell'),
    cowbell: recorded('elec_ping'),
    clap: recorded('sn_dub'),
  },
  'tabla-set': {
    ...analog,
    kick: tabla('tabla_ghe2'),
    rim: tabla('tabla_ke3'),
    snare: tabla('tabla_na'),
    second: tabla('tabla_na_o'),
    floorTom: tabla('tabla_ghe6'),
    closedHat: tabla('tabla_te1'),
    lowTom: tabla('tabla_ghe4'),
    pedalHat: tabla('tabla_te2'),
    middleTom: tabla('tabla_ghe8'),
    openHat: tabla('tabla_re'),
    upperTom: tabla('tabla_tun2'),
    highTom: tabla('tabla_tun1'),
    crash: tabla('tabla_tas1'),
    topTom: tabla('tabla_tun3'),
    ride: tabla('tabla_tas3'),
    china: tabla('tabla_dhec'),
    bell: tabla('tabla_te_m'),
    secondCrash: tabla('tabla_tas2'),
    clap: tabla('tabla_na_s'),
  },
}

/**
 * Has to be a function declaration, since `kits` calls it further up while the module loads; a
 * const down here wouldn't be set yet. What it uses itself, bankParts and made, is set by then.
 */
function electronicParts(): Partial<Kit> {
  return {
    ...bankParts(24, 'snare', 'floorTom', 'lowTom', 'middleTom', 'upperTom', 'highTom', 'topTom'),
    kick: made(() => machine.kick({ from: 240, to: 52, sweep: 0.026, decay: 0.2, click: 0.45, drive: 1.7 })),
    second: made(() => machine.clap({})),
  }
}
