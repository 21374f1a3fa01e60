import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { readSound } from '@quavella/service/sound/soundFiles'
import * as machine from './drumMachine.ts'
import { cc0Sound } from './packages.ts'
import type { SoundBank } from './SoundBank.ts'
import { cut, fadeOut, speedUp } from './shaping.ts'

/** The keys that each drum is played with. The pads of a drums track play all but the last four. */
export const padKeys = {
  kick: [35, 36],
  rim: [37, 37],
  snare: [38, 38],
  second: [40, 40],
  floorTom: [41, 41],
  closedHat: [42, 42],
  lowTom: [43, 43],
  pedalHat: [44, 44],
  middleTom: [45, 45],
  openHat: [46, 46],
  upperTom: [47, 47],
  highTom: [48, 48],
  crash: [49, 49],
  topTom: [50, 50],
  ride: [51, 51],
  china: [52, 52],
  bell: [53, 53],
  secondCrash: [57, 57],
  clap: [39, 39],
  tambourine: [54, 54],
  splash: [55, 55],
  cowbell: [56, 56],
} as const satisfies Record<string, readonly [number, number]>

export type Pad = keyof typeof padKeys

/** Highest peaks, so that the drums of all kits stand in the same proportion. */
export const padPeaks: Readonly<Record<Pad, number>> = {
  kick: 0.95,
  rim: 0.5,
  snare: 0.85,
  second: 0.8,
  floorTom: 0.8,
  closedHat: 0.27,
  lowTom: 0.8,
  pedalHat: 0.22,
  middleTom: 0.78,
  openHat: 0.3,
  upperTom: 0.76,
  highTom: 0.74,
  crash: 0.45,
  topTom: 0.72,
  ride: 0.3,
  china: 0.42,
  bell: 0.32,
  secondCrash: 0.42,
  clap: 0.6,
  tambourine: 0.3,
  splash: 0.4,
  cowbell: 0.35,
}

export interface Hit {
  readonly sound: BufferAudioBlob
  /** The same drum struck softly. */
  readonly soft?: BufferAudioBlob
}

type MakeHit = (bank: SoundBank, pad: Pad) => Hit | Promise<Hit>
export type Kit = Readonly<Record<Pad, MakeHit>>

const recorded =
  (
    name: string,
    { soft, speed = 1, seconds = 3 }: { soft?: string; speed?: number; seconds?: number } = {},
  ): MakeHit =>
  async () => {
    const read = async (file: string) => {
      const sound = speedUp(await readSound(cc0Sound(file)), speed)
      return sound.duration > seconds ? fadeOut(cut(sound, 0, seconds), seconds / 2) : sound
    }
    return { sound: await read(name), ...(soft && { soft: await read(soft) }) }
  }

const seconds: Partial<Record<Pad, number>> = {
  crash: 3.2,
  secondCrash: 3.2,
  ride: 2.6,
  china: 2.4,
  bell: 2.4,
  splash: 2,
  openHat: 1.4,
}

/** A kit of the sound bank, struck hard: the sampler makes soft notes darker. */
const fromBank =
  (program: number): MakeHit =>
  (bank, pad) => {
    const length = seconds[pad] ?? 1.1
    const key = padKeys[pad].at(-1) as number
    const sound = bank.record({ program, isDrum: true, key, velocity: 118, held: length, seconds: length })
    return { sound: fadeOut(sound, length / 3) }
  }

const made =
  (make: () => BufferAudioBlob): MakeHit =>
  () => ({ sound: make() })

const bankKit = (program: number): Kit =>
  Object.fromEntries(Object.keys(padKeys).map((pad) => [pad, fromBank(program)])) as unknown as Kit

const toms = (pitches: readonly [number, number, number, number, number, number], decay: number) => {
  const pads = ['floorTom', 'lowTom', 'middleTom', 'upperTom', 'highTom', 'topTom'] as const
  return Object.fromEntries(
    pads.map((pad, i) => [pad, made(() => machine.tom({ pitch: pitches[i] as number, decay }))]),
  ) as Pick<Kit, (typeof pads)[number]>
}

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

/** By the ids of their instruments. */
export const kits: Readonly<Record<string, Kit>> = {
  'studio-kit': {
    ...bankKit(8),
    kick: recorded('drum_bass_hard', { soft: 'drum_bass_soft' }),
    snare: recorded('drum_snare_hard', { soft: 'drum_snare_soft' }),
    second: recorded('sn_generic'),
    closedHat: recorded('drum_cymbal_closed'),
    pedalHat: recorded('drum_cymbal_pedal'),
    openHat: recorded('drum_cymbal_open'),
    floorTom: recorded('drum_tom_lo_hard', { soft: 'drum_tom_lo_soft', speed: 0.84 }),
    lowTom: recorded('drum_tom_lo_hard', { soft: 'drum_tom_lo_soft' }),
    middleTom: recorded('drum_tom_mid_hard', { soft: 'drum_tom_mid_soft', speed: 0.9 }),
    upperTom: recorded('drum_tom_mid_hard', { soft: 'drum_tom_mid_soft' }),
    highTom: recorded('drum_tom_hi_hard', { soft: 'drum_tom_hi_soft', speed: 0.94 }),
    topTom: recorded('drum_tom_hi_hard', { soft: 'drum_tom_hi_soft', speed: 1.08 }),
    splash: recorded('drum_splash_hard', { soft: 'drum_splash_soft' }),
    cowbell: recorded('drum_cowbell'),
  },
  'room-kit': bankKit(8),
  'power-kit': bankKit(16),
  'jazz-kit': { ...bankKit(32), ride: recorded('ride_tri', { seconds: 2.8 }) },
  'brush-kit': bankKit(40),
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
    kick: recorded('tabla_ghe2'),
    rim: recorded('tabla_ke3'),
    snare: recorded('tabla_na'),
    second: recorded('tabla_na_o'),
    floorTom: recorded('tabla_ghe6'),
    closedHat: recorded('tabla_te1'),
    lowTom: recorded('tabla_ghe4'),
    pedalHat: recorded('tabla_te2'),
    middleTom: recorded('tabla_ghe8'),
    openHat: recorded('tabla_re'),
    upperTom: recorded('tabla_tun2'),
    highTom: recorded('tabla_tun1'),
    crash: recorded('tabla_tas1'),
    topTom: recorded('tabla_tun3'),
    ride: recorded('tabla_tas3'),
    china: recorded('tabla_dhec'),
    bell: recorded('tabla_te_m'),
    secondCrash: recorded('tabla_tas2'),
    clap: recorded('tabla_na_s'),
  },
}

function electronicParts(): Partial<Kit> {
  const bank = fromBank(24)
  return {
    kick: made(() => machine.kick({ from: 240, to: 52, sweep: 0.026, decay: 0.2, click: 0.45, drive: 1.7 })),
    snare: bank,
    second: made(() => machine.clap({})),
    floorTom: bank,
    lowTom: bank,
    middleTom: bank,
    upperTom: bank,
    highTom: bank,
    topTom: bank,
  }
}
