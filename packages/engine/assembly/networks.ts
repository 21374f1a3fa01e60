// AssemblyScript, as `kernels.ts`: reverberation by networks of sixteen delay lines that feed each other. One memory holds
// several networks, all at one sample rate.

const lineCount = 16
const allpassCount = 8
const side: usize = 512

/** One of the sixteen. Places count frames, from where sound comes in. */
@unmanaged
class Line {
  /** How loud it is heard. */
  level: f32
  /** What air and walls leave of the sound: all of it, then of its high tones. */
  gain: f32
  pole: f32
  /** What has come out of it last. */
  sound: f32
  /** Where it is heard, and where it ends; then where it was and did before the latest change of size. */
  wall: i32
  end: i32
  formerWall: i32
  formerEnd: i32
  /** By how much it turns in a frame, and one coordinate of the pointer that turns. Its neighbour has the other. */
  turn: f64
  pointer: f64
}

/** What comes in, then what is heard. */
export const left = memory.data(512, 16)
export const right = memory.data(512, 16)

const freshLeft = memory.data(512, 16)
const freshRight = memory.data(512, 16)
const formerLeft = memory.data(512, 16)
const formerRight = memory.data(512, 16)
/** What comes out of each line. */
const ends = memory.data(16 * 512, 16)
const lastSamples = memory.data(16, 16)
/** Frames of each allpass, four for a side. */
const delays = memory.data(8 * 4, 16)

/** From here on lie the networks. */
export const free = __heap_base

/** Frames of each line: a power of two, and its first block again, so that no block is torn. */
let length: i32 = 0
/** Bytes of a line, of an allpass with the block that it takes, and of a network. */
let ring: usize = 0
let allpass: usize = 0
let size: usize = 0

// Of the network at work.
let lines: usize = 0
let allpasses: usize = 0
let rings: usize = 0
/** Counts from the latest reset on, then from `length` to twice that. */
let position: i32 = 0

/** Makes room for so many networks, of which no allpass is longer than `longest`. To be called once. */
export function open(networks: i32, frames: i32, longest: i32): void {
  length = frames
  ring = (frames + 128) << 2
  allpass = ((longest + 131) & ~3) << 2
  size = 16 + lineCount * offsetof<Line>() + allpassCount * allpass + lineCount * ring
  memory.grow(i32((free + networks * size + 65535) >> 16) - memory.size())
}

export function setDelay(index: i32, frames: i32): void {
  store<i32>(delays + (index << 2), frames)
}

function choose(network: i32): void {
  const start = free + network * size
  position = load<i32>(start)
  lines = start + 16
  allpasses = lines + lineCount * offsetof<Line>()
  rings = allpasses + allpassCount * allpass
}

function lineAt(index: i32): Line {
  return changetype<Line>(lines + index * offsetof<Line>())
}

/** Forgets all sound. */
export function reset(network: i32): void {
  choose(network)
  store<i32>(lines - 16, 0)
  memory.fill(allpasses, 0, allpassCount * allpass)
}

/** To be called for each line after `reset`. */
export function begin(network: i32, index: i32, level: f32, turn: f64, pointer: f64): void {
  choose(network)
  const line = lineAt(index)
  line.level = level
  line.turn = turn
  line.pointer = pointer
  line.sound = 0
}

export function tune(network: i32, index: i32, gain: f32, pole: f32): void {
  choose(network)
  const line = lineAt(index)
  line.gain = gain
  line.pole = pole
}

export function move(network: i32, index: i32, wall: i32, end: i32): void {
  choose(network)
  const line = lineAt(index)
  line.formerWall = line.wall
  line.formerEnd = line.end
  line.wall = wall
  line.end = end
}

/** `before` and `after` are the shares of the former places at the ends of the block. */
export function process(network: i32, frames: i32, before: f32, after: f32): void {
  choose(network)
  memory.copy(freshLeft, left, side)
  memory.copy(freshRight, right, side)
  for (let i = 0; i < allpassCount; i++) diffuse(i < 4 ? freshLeft : freshRight, i, frames)
  listen(0, false, left, frames)
  listen(1, false, right, frames)
  if (before > 0) changeOver(frames, before, after)
  for (let i = 0; i < lineCount; i += 2) absorb(i, before > 0, frames)
  scatter(0, freshLeft, freshRight, frames)
  scatter(1, freshRight, freshLeft, frames)
  close(frames)
  position += frames
  if (position >= 2 * length) position -= length
  store<i32>(lines - 16, position)
}

/** Where a line holds what came `ago` frames before. What is older than the latest reset becomes silence. */
function find(index: i32, ago: i32, frames: i32): usize {
  const begin = rings + index * ring
  const place = position - ago
  if (place < 0) memory.fill(begin + ((length + place) << 2), 0, min(-place, frames) << 2)
  return begin + ((place & (length - 1)) << 2)
}

/** Keeps the ends of the rings alike, once the latest block is written. */
function close(frames: i32): void {
  const place = position & (length - 1)
  if (place >= 128 && place + frames <= length) return
  for (let i = 0; i < lineCount; i++) {
    const begin = rings + i * ring
    const end = begin + (length << 2)
    if (place >= 128) memory.copy(begin, end, (place + frames - length) << 2)
    else memory.copy(end, begin, side)
  }
}

/** An allpass: turns each click into a short burst. It keeps its past in front of the block that it takes. */
function diffuse(samples: usize, index: i32, frames: i32): void {
  const gain = f32x4.splat(0.6)
  const start = allpasses + index * allpass
  const ahead: usize = load<i32>(delays + (index << 2)) << 2
  const end = samples + (frames << 2)
  for (let past = start; samples < end; samples += 16, past += 16) {
    const before = v128.load(past)
    const now = f32x4.add(v128.load(samples), f32x4.mul(before, gain))
    v128.store(past + ahead, now)
    v128.store(samples, f32x4.sub(before, f32x4.mul(now, gain)))
  }
  memory.copy(start, start + (frames << 2), ahead)
}

/** Writes what is heard on a side: every second line, where its wall is. */
function listen(index: i32, formerly: bool, into: usize, frames: i32): void {
  memory.fill(into, 0, side)
  const end = into + (frames << 2)
  for (; index < lineCount; index += 4) {
    const one = lineAt(index)
    const other = lineAt(index + 2)
    const levels = f32x4.splat(one.level)
    const otherLevels = f32x4.splat(other.level)
    let from = find(index, formerly ? one.formerWall : one.wall, frames)
    let otherFrom = find(index + 2, formerly ? other.formerWall : other.wall, frames)
    for (let to = into; to < end; to += 16, from += 16, otherFrom += 16) {
      const both = f32x4.add(f32x4.mul(v128.load(from), levels), f32x4.mul(v128.load(otherFrom), otherLevels))
      v128.store(to, f32x4.add(v128.load(to), both))
    }
  }
}

/** Blends from the former places to the new ones, in what is heard and in what goes on. */
function changeOver(frames: i32, before: f32, after: f32): void {
  listen(0, true, formerLeft, frames)
  listen(1, true, formerRight, frames)
  blend(formerLeft, left, frames, before, after)
  blend(formerRight, right, frames, before, after)
  for (let i = 0; i < lineCount; i++) {
    const line = lineAt(i)
    const next = find(i, 0, frames)
    const former = find(i, line.formerEnd, frames)
    memory.copy(next, find(i, line.end, frames), frames << 2)
    blend(former, next, frames, before, after)
  }
}

function blend(samples: usize, into: usize, frames: i32, from: f32, to: f32): void {
  const slope = (to - from) / f32(frames)
  for (let i = 1; i <= frames; i++, samples += 4, into += 4) {
    const there = load<f32>(into)
    store<f32>(into, there + (load<f32>(samples) - there) * (from + slope * f32(i)))
  }
}

/** What comes out of two neighbours loses what air and walls take, and they turn into each other. */
function absorb(index: i32, changesOver: bool, frames: i32): void {
  const one = lineAt(index)
  const other = lineAt(index + 1)
  let from = find(index, changesOver ? 0 : one.end, frames)
  let otherFrom = find(index + 1, changesOver ? 0 : other.end, frames)
  // A pointer on a circle: over so short a way it may go straight.
  const turn = one.turn * f64(frames)
  const stretch = 1 / sqrt(1 + turn * turn)
  const x = one.pointer
  const y = other.pointer
  one.pointer = (x - y * turn) * stretch
  other.pointer = (y + x * turn) * stretch
  const xStep = f32((one.pointer - x) / f64(frames))
  const yStep = f32((other.pointer - y) / f64(frames))
  const counts = f32x4(1, 2, 3, 4)
  let xs = f32x4.add(f32x4.splat(f32(x)), f32x4.mul(counts, f32x4.splat(xStep)))
  let ys = f32x4.add(f32x4.splat(f32(y)), f32x4.mul(counts, f32x4.splat(yStep)))
  let sound = f32x4.splat(one.sound)
  let otherSound = f32x4.splat(other.sound)
  let into = ends + index * side
  for (const end = into + (frames << 2); into < end; into += 16, from += 16, otherFrom += 16) {
    sound = damp(one, v128.load(from), sound)
    otherSound = damp(other, v128.load(otherFrom), otherSound)
    v128.store(into, f32x4.sub(f32x4.mul(sound, xs), f32x4.mul(otherSound, ys)))
    v128.store(into, f32x4.add(f32x4.mul(sound, ys), f32x4.mul(otherSound, xs)), side)
    xs = f32x4.add(xs, f32x4.splat(4 * xStep))
    ys = f32x4.add(ys, f32x4.splat(4 * yStep))
  }
  one.sound = lastOf(sound, frames)
  other.sound = lastOf(otherSound, frames)
}

/** A lowpass of one pole: four samples hear those before them in three steps. */
function damp(line: Line, samples: v128, before: v128): v128 {
  const pole = line.pole
  const none = f32x4.splat(0)
  let next = f32x4.mul(samples, f32x4.splat(line.gain))
  next = f32x4.add(next, f32x4.mul(f32x4.splat(pole), i32x4.shuffle(none, next, 3, 4, 5, 6)))
  next = f32x4.add(next, f32x4.mul(f32x4.splat(pole * pole), i32x4.shuffle(none, next, 2, 3, 4, 5)))
  const powers = f32x4(pole, pole * pole, pole * pole * pole, pole * pole * pole * pole)
  return f32x4.add(next, f32x4.mul(powers, i32x4.shuffle(before, before, 3, 3, 3, 3)))
}

/** Of the last four samples the one that ends the block. Numbers that are all but 0 would take many times as long. */
function lastOf(samples: v128, frames: i32): f32 {
  v128.store(lastSamples, samples)
  const last = load<f32>(lastSamples + (((frames - 1) & 3) << 2))
  return abs(last) < 1e-20 ? 0 : last
}

/** One of each two neighbours hears all others of them, and the new sound. */
function scatter(index: i32, one: usize, other: usize, frames: i32): void {
  const next = 2 * ring
  let to = find(index, 0, frames)
  let from = ends + index * side
  for (const end = from + (frames << 2); from < end; from += 16, to += 16, one += 16, other += 16) {
    const a = v128.load(from)
    const b = v128.load(from, 1024)
    const c = v128.load(from, 2048)
    const d = v128.load(from, 3072)
    const e = v128.load(from, 4096)
    const f = v128.load(from, 5120)
    const g = v128.load(from, 6144)
    const h = v128.load(from, 7168)
    const l = v128.load(one)
    const r = v128.load(other)
    const ab = f32x4.add(a, b)
    const cd = f32x4.add(c, d)
    const ef = f32x4.add(e, f)
    const gh = f32x4.add(g, h)
    const aNotB = f32x4.sub(a, b)
    const cNotD = f32x4.sub(c, d)
    const eNotF = f32x4.sub(e, f)
    const gNotH = f32x4.sub(g, h)
    put(to, 4 * next, f32x4.add(f32x4.add(ab, cd), l), f32x4.add(ef, gh))
    put(to + next, 4 * next, f32x4.add(f32x4.add(aNotB, cNotD), r), f32x4.add(eNotF, gNotH))
    put(to + 2 * next, 4 * next, f32x4.add(f32x4.sub(ab, cd), r), f32x4.sub(ef, gh))
    put(to + 3 * next, 4 * next, f32x4.add(f32x4.sub(aNotB, cNotD), l), f32x4.sub(eNotF, gNotH))
  }
}

function put(to: usize, next: usize, one: v128, other: v128): void {
  v128.store(to, f32x4.add(one, other))
  v128.store(to + next, f32x4.sub(one, other))
}
