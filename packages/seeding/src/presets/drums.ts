/*
 * Builds the drafts of the drum kits from sampled instruments, two sets of shared settings and a
 * chain of effects for most of them. The group decides only the category, the phrase and the id;
 * kit and settings are chosen preset by preset, so one kit can serve several presets.
 */
import { compress, cuts, effect, hall, place, tone, warm, wobble } from './effects.ts'
import { group } from './PresetDraft.ts'

/**
 * For kits that answer more to how hard they are struck; `machine` below opens from a higher
 * frequency and varies less. 'Jazz Club' raises `velsens` from 26 to 32, and 'Lo-Fi Dust' lowers
 * it to 20.
 */
const struck = { velsens: 26, velfilterenv: 9, velfilterfreq: 2500, velfilterkbt: 0 }
const machine = { velsens: 24, velfilterenv: 3, velfilterfreq: 5000, velfilterkbt: 0 }

/**
 * chains.ts names 'drum5' as the kit its loops are heard with, so this id can't change alone.
 */
const acoustic = group('Drums & Machines/Acoustic Kits', 'drums', { 'Studio Kit': 'drum5' })
const machines = group('Drums & Machines/Drum Machines', 'drums', { 'Night Shift': 'aYKy3oIwTYS30TdMd0cwWQ' })
const hipHop = group('Drums & Machines/Hip Hop & Trap', 'drums')
const club = group('Drums & Machines/Club', 'drums')
const world = group('Drums & Machines/World', 'hands')

/**
 * 'Gated Dreams' needs its order: the gate comes after `hall` to chop off the tail of the reverb.
 * It uses `hall` and not `place`, because behind a place only levels may follow. Elsewhere `place`
 * closes the chain. Low cuts of 120 to 150 let more of the drums into the room than the usual 280,
 * while 'Concrete Techno' keeps its bass drum out with 500.
 */
export const drums = [
  acoustic.sampled('Studio Kit', 'studio-kit', struck, [
    compress(-14, 2.5, { gain: 1, attack: 0.02, release: 0.08, mix: 0.6 }),
    place('booth', 0.085, 150),
  ]),
  acoustic.sampled('Big Room', 'room-kit', struck, [
    compress(-18, 4, { gain: 2, attack: 0.003, release: 0.08, mix: 0.7 }),
    place('studio', 0.19, 120),
  ]),
  acoustic.sampled('Stadium Power', 'power-kit', struck, [
    tone({ low: [90, 2], body: [420, -3], air: [7000, -4] }),
    compress(-16, 4, { gain: 2, attack: 0.02, mix: 0.6 }),
    place('hall', 0.15, 150),
  ]),
  acoustic.sampled('Jazz Club', 'jazz-kit', { ...struck, velsens: 32 }, [
    compress(-24, 3, { gain: 3, attack: 0.002, mix: 0.7 }),
    place('booth', 0.15, 150),
  ]),
  acoustic.sampled('Brushes', 'brush-kit', { ...struck, velsens: 30 }, [
    compress(-24, 3, { gain: 3, attack: 0.002, mix: 0.7 }),
    place('studio', 0.12, 150),
  ]),

  machines.sampled('Night Shift', 'electronic-kit', machine, [
    compress(-14, 2.5, { gain: 1, attack: 0.015, mix: 0.6 }),
  ]),
  machines.sampled('Eight-Bit Boom', 'analog-machine', machine, [
    effect('bitcrusherfx', { bitdepth: 8, downsampling: 3 }),
  ]),
  machines.sampled('Analog Eight', 'analog-machine', machine),
  machines.sampled('Gated Dreams', 'power-kit', { ...struck, velsens: 20 }, [
    compress(-20, 5, { gain: 3, attack: 0.01, release: 0.06, mix: 0.6 }),
    hall(0.33, 0.74, { lowcut: 250 }),
    effect('noisegatefx', { threshold: -26, hold: 0.12, release: 0.03, attack: 0.001 }),
  ]),

  hipHop.sampled('Trap Essentials', 'trap-kit', machine),
  hipHop.sampled('Boom Bap Crate', 'dusty-kit', { ...struck, velsens: 22 }, [
    cuts(35, 11000),
    warm(0.9, 0.5, 9000),
    compress(-16, 4, { gain: 2, attack: 0.02, release: 0.07, mix: 0.6 }),
  ]),
  hipHop.sampled('Lo-Fi Dust', 'dusty-kit', { ...struck, velsens: 20 }, [
    cuts(60, 5200),
    effect('bitcrusherfx', { bitdepth: 10, downsampling: 2 }),
    wobble(0.003, 0.001),
    place('booth', 0.12),
  ]),

  club.sampled('House Foundation', 'house-kit', machine),
  club.sampled('Peak Time', 'club-kit', machine, [compress(-14, 3, { gain: 1, attack: 0.015, mix: 0.5 })]),
  club.sampled('Concrete Techno', 'techno-kit', machine, [
    warm(1.1, 0.5, 12000),
    compress(-16, 4, { gain: 1, attack: 0.01, mix: 0.5 }),
    place('hall', 0.07, 500),
  ]),

  world.sampled('Tabla', 'tabla-set', struck, [place('studio', 0.12, 150)]),
]
