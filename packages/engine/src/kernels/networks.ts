import { networksCode } from './code.ts'
import { compile } from './compile.ts'

/** What `assembly/networks.ts` exports. */
interface Networks {
  readonly memory: { readonly buffer: ArrayBuffer }
  readonly left: { readonly value: number }
  readonly right: { readonly value: number }
  readonly free: { readonly value: number }
  open(networks: number, frames: number, longest: number): void
  setDelay(allpass: number, frames: number): void
  reset(network: number): void
  begin(network: number, line: number, level: number, turn: number, pointer: number): void
  tune(network: number, line: number, gain: number, pole: number): void
  move(network: number, line: number, wall: number, end: number): void
  process(network: number, frames: number, before: number, after: number): void
}

/** Where a network lies, with what comes in and out of all that lie beside it. */
export interface NetworkPlace {
  readonly sampleRate: number
  readonly networks: Networks
  readonly index: number
  readonly left: Float32Array
  readonly right: Float32Array
}

/** Seconds of the longest line. */
export const longestLine = 0.124
/** Seconds of the allpasses in front of the lines, on the left; those on the right are a little longer. */
const allpasses = [0.0047, 0.0036, 0.0013, 0.0009]
const atRight = 1.09
/** So many share a memory: browsers have no more than about a hundred for all their pages of a site. */
const placesEach = 8

const make = compile<Networks>(networksCode)
/** For each sample rate, what nobody has. */
const free = new Map<number, NetworkPlace[]>()

/** A place that is never given back is freed with all that share its memory, once nobody uses any. */
export function takeNetwork(sampleRate: number): NetworkPlace {
  const places = free.get(sampleRate) ?? []
  free.set(sampleRate, places)
  if (places.length === 0) places.push(...makePlaces(sampleRate))
  return places.pop() as NetworkPlace
}

export function giveBack(place: NetworkPlace): void {
  free.get(place.sampleRate)?.push(place)
}

/** Makes the first places ready: memory that nobody has written to is only given by the system when somebody does. */
export function stockNetworks(sampleRate: number): void {
  if (free.has(sampleRate)) return
  const place = takeNetwork(sampleRate)
  new Uint8Array(place.networks.memory.buffer, place.networks.free.value).fill(0)
  giveBack(place)
}

function makePlaces(sampleRate: number): readonly NetworkPlace[] {
  const networks = make()
  const delays = [1, atRight].flatMap((stretch) =>
    allpasses.map((seconds) => Math.round(seconds * stretch * sampleRate)),
  )
  // Before anybody looks at the memory: to make room replaces it.
  networks.open(placesEach, 1 << Math.ceil(Math.log2(longestLine * sampleRate + 128)), Math.max(...delays))
  delays.forEach((frames, allpass) => void networks.setDelay(allpass, frames))
  const { buffer } = networks.memory
  const left = new Float32Array(buffer, networks.left.value, 128)
  const right = new Float32Array(buffer, networks.right.value, 128)
  return Array.from({ length: placesEach }, (_, index) => ({ sampleRate, networks, index, left, right }))
}
