/*
 * Finds the chunks of the file, reads the shape of the sound from 'COMM', and picks a reader for
 * its kind of samples. The samples from 'SSND' then pass in blocks through separate, which makes
 * one array of floats per channel, into a WavWriter. Blocks keep the whole sound from being
 * decoded in memory at once.
 */
import { WavWriter } from './WavWriter.ts'

/** How the samples of an AIFF file are written; the kind is missing in files of the older form. */
const readers: Readonly<Record<string, (view: DataView, at: number, bytes: number) => number>> = {
  NONE: readInteger,
  twos: readInteger,
  // The reversed copy holds just this sample, so it is read from 0.
  sowt: (view, at, bytes) => readInteger(reverse(view, at, bytes), 0, bytes),
  fl32: (view, at) => view.getFloat32(at),
  fl64: (view, at) => view.getFloat64(at),
}

const blockFrames = 2 ** 16

interface Shape {
  readonly numberOfChannels: number
  readonly sampleBytes: number
  readonly sampleRate: number
  readonly kind: string
}

/** The same sound as a WAV file, since nothing in browsers reads AIFF. Fails with any other file. */
export async function aiffToWav(file: Blob): Promise<Blob> {
  const chunks = await findChunks(file)
  const [common, sound] = [chunks.get('COMM'), chunks.get('SSND')]
  if (!common || !sound) throw new Error('This is no AIFF file')
  const shape = readShape(new DataView(await common.arrayBuffer()))
  const read = readers[shape.kind]
  if (!read) throw new Error(`Nothing here decodes ${shape.kind}`)
  // The chunk begins with 8 bytes of its own, the first 4 of which tell how many more to skip
  // before the samples.
  const [offset] = new Uint32Array([new DataView(await sound.slice(0, 4).arrayBuffer()).getUint32(0)])
  const data = sound.slice(8 + (offset as number))
  const writer = new WavWriter(shape.numberOfChannels, shape.sampleRate)
  const blockBytes = blockFrames * shape.numberOfChannels * shape.sampleBytes
  // Without channels or sample size the loop below would never advance.
  if (blockBytes === 0) throw new Error('This AIFF file is damaged')
  // A block is a whole number of frames, so no frame is split between two of them.
  for (let start = 0; start < data.size; start += blockBytes) {
    const block = new DataView(await data.slice(start, start + blockBytes).arrayBuffer())
    writer.add(separate(block, shape, read))
  }
  return writer.finish()
}

/** By their names, without their heads. */
async function findChunks(file: Blob): Promise<ReadonlyMap<string, Blob>> {
  const chunks = new Map<string, Blob>()
  // Starts behind the 12 bytes of the file's own head, and stops when no full chunk head is left.
  for (let at = 12; at + 8 <= file.size; ) {
    const head = new DataView(await file.slice(at, at + 8).arrayBuffer())
    const size = head.getUint32(4)
    // Of chunks with the same name the last one stays. A size beyond the end of the file gives a
    // shorter blob.
    chunks.set(nameAt(head, 0), file.slice(at + 8, at + 8 + size))
    // Each begins at an even byte.
    at += 8 + size + (size % 2)
  }
  return chunks
}

/**
 * Samples of 12 bits take 2 bytes. For a rate of 44100 the exponent field is 16398, which gives 2
 * ** -48, and the 64 bits after it hold 44100 * 2 ** 48. The kind follows at byte 18, if the chunk
 * is long enough to have one.
 */
function readShape(common: DataView): Shape {
  return {
    numberOfChannels: common.getUint16(0),
    sampleBytes: Math.ceil(common.getUint16(6) / 8),
    sampleRate: readExtended(common, 8),
    kind: common.byteLength >= 22 ? nameAt(common, 18) : 'NONE',
  }
}

function separate(
  block: DataView,
  { numberOfChannels, sampleBytes }: Shape,
  read: (view: DataView, at: number, bytes: number) => number,
): readonly Float32Array[] {
  // Rounding down drops an unfinished frame at the end.
  const frames = Math.floor(block.byteLength / (numberOfChannels * sampleBytes))
  return Array.from({ length: numberOfChannels }, (_, channel) =>
    Float32Array.from({ length: frames }, (_, frame) =>
      read(block, (frame * numberOfChannels + channel) * sampleBytes, sampleBytes),
    ),
  )
}

/**
 * Highest byte first, and that one carries the sign: 0xc0, 0 is -64 * 256 = -16384, and divided by
 * 2 ** 15 gives -0.5. Results run from -1 to just below 1.
 */
function readInteger(view: DataView, at: number, bytes: number): number {
  let value = view.getInt8(at)
  for (let byte = 1; byte < bytes; byte++) value = value * 256 + view.getUint8(at + byte)
  return value / 2 ** (8 * bytes - 1)
}

/**
 * Copies the bytes, so the block itself stays as it is: 0, 0x40 becomes 0x40, 0.
 */
const reverse = (view: DataView, at: number, bytes: number): DataView =>
  new DataView(Uint8Array.from({ length: bytes }, (_, byte) => view.getUint8(at + bytes - 1 - byte)).buffer)

/** A number of 80 bits. */
const readExtended = (view: DataView, at: number): number =>
  (view.getUint32(at + 2) * 2 ** 32 + view.getUint32(at + 6)) * 2 ** ((view.getUint16(at) & 0x7fff) - 16446)

const nameAt = (view: DataView, at: number): string =>
  String.fromCharCode(...Array.from({ length: 4 }, (_, index) => view.getUint8(at + index)))
