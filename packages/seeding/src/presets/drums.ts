import { compress, cuts, effect, room, tone, warm, wobble } from './effects.ts'
import { group } from './PresetDraft.ts'

const struck = { velsens: 26, velfilterenv: 9, velfilterfreq: 2500, velfilterkbt: 0 }
const machine = { velsens: 24, velfilterenv: 3, velfilterfreq: 5000, velfilterkbt: 0 }

const acoustic = group('Drums & Machines/Acoustic Kits', 'drums', { 'Studio Kit': 'drum5' })
const machines = group('Drums & Machines/Drum Machines', 'drums', { 'Night Shift': 'aYKy3oIwTYS30TdMd0cwWQ' })
const hipHop = group('Drums & Machines/Hip Hop & Trap', 'drums')
const club = group('Drums & Machines/Club', 'drums')
const world = group('Drums & Machines/World', 'hands')

export const drums = [
  acoustic.sampled('Studio Kit', 'studio-kit', struck, [
    compress(-14, 2.5, { gain: 1, attack: 0.02, release: 0.08, mix: 0.6 }),
    room('Close Room', 0.05, 150),
  ]),
  acoustic.sampled('Big Room', 'room-kit', struck, [
    compress(-18, 4, { gain: 2, attack: 0.003, release: 0.08, mix: 0.7 }),
    room('Wide Room', 0.12, 120),
  ]),
  acoustic.sampled('Stadium Power', 'power-kit', struck, [
    tone({ low: [90, 2], body: [420, -3], air: [7000, 2] }),
    compress(-16, 4, { gain: 2, attack: 0.02, mix: 0.6 }),
    room('Hallway', 0.12, 150),
  ]),
  acoustic.sampled('Jazz Club', 'jazz-kit', { ...struck, velsens: 32 }, [
    compress(-24, 3, { gain: 3, attack: 0.002, mix: 0.7 }),
    room('Close Room', 0.08, 150),
  ]),
  acoustic.sampled('Brushes', 'brush-kit', { ...struck, velsens: 30 }, [
    compress(-24, 3, { gain: 3, attack: 0.002, mix: 0.7 }),
    room('Medium Room', 0.07, 150),
  ]),

  machines.sampled('Night Shift', 'electronic-kit', machine, [
    compress(-14, 2.5, { gain: 1, attack: 0.015, mix: 0.6 }),
    room('Small Plate', 0.03, 500),
  ]),
  machines.sampled('Eight-Bit Boom', 'analog-machine', machine, [
    effect('bitcrusherfx', { bitdepth: 8, downsampling: 3 }),
  ]),
  machines.sampled('Analog Eight', 'analog-machine', machine, [warm(0.3, 0.35)]),
  machines.sampled('Gated Dreams', 'power-kit', { ...struck, velsens: 20 }, [
    compress(-20, 5, { gain: 3, attack: 0.01, release: 0.06, mix: 0.6 }),
    room('Big Plate', 0.2, 250),
    effect('noisegatefx', { threshold: -26, hold: 0.12, release: 0.03, attack: 0.001 }),
  ]),

  hipHop.sampled('Trap Essentials', 'trap-kit', machine, [
    compress(-12, 3, { gain: 1, attack: 0.015, mix: 0.5 }),
  ]),
  hipHop.sampled('Boom Bap Crate', 'dusty-kit', { ...struck, velsens: 22 }, [
    cuts(35, 11000),
    warm(0.9, 0.5, 9000),
    compress(-16, 4, { gain: 2, attack: 0.02, release: 0.07, mix: 0.6 }),
  ]),
  hipHop.sampled('Lo-Fi Dust', 'dusty-kit', { ...struck, velsens: 20 }, [
    cuts(60, 5200),
    effect('bitcrusherfx', { bitdepth: 10, downsampling: 2 }),
    wobble(0.003, 0.001),
    room('Close Room', 0.06),
  ]),

  club.sampled('House Foundation', 'house-kit', machine, [
    compress(-12, 2.5, { gain: 1, attack: 0.02, mix: 0.5 }),
  ]),
  club.sampled('Peak Time', 'club-kit', machine, [
    compress(-14, 3, { gain: 1, attack: 0.015, mix: 0.5 }),
    room('Close Room', 0.03, 400),
  ]),
  club.sampled('Concrete Techno', 'techno-kit', machine, [
    warm(1.1, 0.5, 12000),
    compress(-16, 4, { gain: 1, attack: 0.01, mix: 0.5 }),
    room('Hallway', 0.05, 500),
  ]),

  world.sampled('Tabla', 'tabla-set', struck, [room('Medium Room', 0.06, 150)]),
]
