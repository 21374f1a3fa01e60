/*
 * Tests loans, archive and sounds together, with samples kept in memory and computed tones in
 * place of recordings. `connect` plays the part of an engine: it orders blocks and collects what
 * is supplied. Reading goes on in the background, so the tests poll for results, and the sources
 * keep logs or counters that show what was decoded and when.
 */
import type { AudioSupply } from '@quavella/korvane_flat/FlatAudio'
import { expect, test, vi } from 'vitest'
import { blockFrames, type SoundSource } from './convertSource.ts'
import { MemorySampleStore } from './SampleStore.ts'
import { Sound } from './Sound.ts'
import { SoundArchive } from './SoundArchive.ts'
import { SoundLoans } from './SoundLoans.ts'

const sampleRate = 48000
const pieceFrames = 5000
const tone = (rate: number, at: number) => Math.sin((2 * Math.PI * 440 * at) / rate)

/** Half a minute of a tone, which tells what is read of it. */
function source(rate: number, log: number[] = [], readable = 30 * rate): SoundSource {
  // Pieces of 5000 frames don't line up with blocks of 16384, so the converter has to join and cut
  // them. With a smaller `readable` the source breaks off early, though its `frames` still promise
  // 30 seconds.
  async function* blocksFrom(frame: number) {
    for (let at = frame; at < readable; at += pieceFrames) {
      log.push(at / rate)
      yield [
        Float32Array.from({ length: Math.min(pieceFrames, readable - at) }, (_, i) => tone(rate, at + i)),
      ]
    }
  }
  // `blocks` logs nothing unless somebody iterates it, since a generator doesn't run before that.
  return { sampleRate: rate, numberOfChannels: 1, frames: 30 * rate, blocks: blocksFrom(0), blocksFrom }
}

/**
 * `order` asks for audio 1, so a test has to lend its recording under that number first.
 */
function connect(archive: SoundArchive) {
  const supplies: AudioSupply[] = []
  const loans = new SoundLoans(archive, sampleRate, (supply) => supplies.push(supply))
  const order = async (...indices: readonly number[]) => {
    loans.serve({ type: 'AudioWanted', blocks: indices.map((index) => ({ audio: 1, index })), spare: [] })
    const find = () =>
      indices.map((index) => {
        // Takes the first supply of that index, so a block ordered twice is found as it came the
        // first time.
        const block = supplies.find((supply) => supply.type === 'AudioBlock' && supply.index === index)
        return block?.type === 'AudioBlock' ? block.channels[0] : undefined
      })
    await expect.poll(find).not.toContain(undefined)
    return find() as Float32Array[]
  }
  return { loans, supplies, order }
}

/**
 * The largest distance from the ideal tone. It counts from the start of the recording, so a block
 * with good sound from the wrong place fails as well.
 */
const furthest = (index: number, samples: Float32Array): number =>
  samples.reduce(
    (most, sample, i) => Math.max(most, Math.abs(sample - tone(sampleRate, index * blockFrames + i))),
    0,
  )

test('what an engine waits for is read first, at its own rate, and everything only once', async () => {
  const log: number[] = []
  const archive = new SoundArchive(new MemorySampleStore())
  const { loans, supplies, order } = connect(archive)
  await loans.lend(1, 'song', async () => source(44100, log))
  expect(supplies).toEqual([
    { type: 'AudioAnnounce', audio: 1, channels: 1, frames: 30 * sampleRate, blockFrames },
  ])
  // Block 70 starts at 70 * 16384 / 48000, about 23.9 seconds. The log must get there after fewer
  // than 20 pieces, which is some 2.3 seconds of sound, instead of reading all that lies between.
  const [late = new Float32Array()] = await order(70)
  expect(furthest(70, late)).toBeLessThan(2e-4)
  const jump = log.findIndex((second) => second > 23)
  expect(jump).toBeGreaterThan(0)
  expect(jump).toBeLessThan(20)

  // 1440000 frames make 88 blocks, the last with only 14592 frames.
  const all = await order(...Array.from({ length: 88 }, (_, index) => index))
  // At its ends the tone breaks off.
  const inner = all.slice(1, -1).map((block, index) => furthest(index + 1, block))
  expect(Math.max(...inner)).toBeLessThan(2e-4)
  expect(all.reduce((sum, { length }) => sum + length, 0)).toBe(30 * sampleRate)
  const read = log.length
  // One pass takes 265 pieces. The 20 more leave room for what is decoded again around jumps; a
  // second pass would go far beyond.
  expect(read).toBeLessThan((30 * 44100) / pieceFrames + 20)

  // The same name and sample rate give the same key, so the second engine gets stored samples and
  // its source is never opened.
  const mixdown = connect(archive)
  await mixdown.loans.lend(1, 'song', async () => source(44100, log))
  expect((await mixdown.order(40))[0]).toEqual(all[40])
  expect(log).toHaveLength(read)
})

test('audio that breaks off is silent from there on, and none that can be read is refused', async () => {
  const { loans, order } = connect(new SoundArchive(new MemorySampleStore()))
  await loans.lend(1, 'broken', async () => source(sampleRate, [], 3 * blockFrames))
  // Sound ends after 49152 frames, so block 2 is the last to have any. Block 50 still comes in
  // full length, filled with zeros.
  const [sound, silence] = await order(2, 50)
  expect(sound?.some((sample) => sample !== 0)).toBe(true)
  expect(silence).toEqual(new Float32Array(blockFrames))
  const refused = loans.lend(2, 'text', async () => {
    throw new Error('Not a sound')
  })
  await expect(refused).rejects.toThrow('Not a sound')
})

test('what nobody uses any more frees its place', async () => {
  const store = new MemorySampleStore()
  const [write, free] = [vi.spyOn(store, 'write'), vi.spyOn(store, 'free')]
  const archive = new SoundArchive(store)
  const [live, mixdown] = [connect(archive), connect(archive)]
  await live.loans.lend(1, 'song', async () => source(sampleRate))
  await mixdown.loans.lend(1, 'song', async () => source(sampleRate))
  // The other engine still uses the recording, so this frees nothing in the store and block 20 can
  // still be ordered.
  live.loans.takeBack(1)
  expect(live.supplies.at(-1)).toEqual({ type: 'AudioRelease', audio: 1 })
  await mixdown.order(20)
  mixdown.loans.close()
  // A closed sound writes no more blocks, so the number of writes is final here.
  await expect.poll(() => free).toHaveBeenCalledTimes(write.mock.calls.length)
})

test.each([
  [
    'read to its end',
    async (sound: Sound) => {
      while (!sound.complete) await sound.readOn()
    },
  ],
  [
    'let go on the way',
    async (sound: Sound) => {
      await sound.readOn()
      sound.close()
    },
  ],
  [
    'let go while it is read',
    async (sound: Sound) => {
      // Closes while the first block is still being decoded, so the stream has to be ended under a
      // pending read.
      const reading = sound.readOn()
      sound.close()
      await reading
    },
  ],
])('audio that was %s keeps no decoder', async (_, use) => {
  const seen: string[] = []
  // Files often hold more than they say.
  const plain = source(44100, [], 31 * 44100)
  // Stands for a decoder. `finally` also runs when the reader leaves early, which happens even for
  // a full read, as the source holds a second more than its `frames` say.
  async function* blocksFrom(frame: number) {
    try {
      yield* plain.blocksFrom?.(frame) ?? []
    } finally {
      seen.push('stopped')
    }
  }
  const close = () => void seen.push('closed')
  await use(new Sound({ ...plain, blocksFrom, close }, sampleRate, new MemorySampleStore()))
  // The exact list shows that each happens once, and that the decoder stops before its source is
  // closed.
  await expect.poll(() => seen).toEqual(['stopped', 'closed'])
})

test('however many recordings there are, few decoders are at work', async () => {
  const { loans, order } = connect(new SoundArchive(new MemorySampleStore()))
  let atWork = 0
  let most = 0
  const open = async () => {
    const plain = source(sampleRate)
    // Counts the decoders that have started and not yet ended, over all twenty recordings.
    async function* blocksFrom(frame: number) {
      most = Math.max(most, ++atWork)
      try {
        yield* plain.blocksFrom?.(frame) ?? []
      } finally {
        atWork--
      }
    }
    return { ...plain, blocksFrom }
  }
  await Promise.all(Array.from({ length: 20 }, (_, index) => loans.lend(index, `${index}`, open)))
  // The end comes last unless somebody waits for it.
  const [end = new Float32Array()] = await order(87)
  // The last 30 frames are left out because the tone breaks off there.
  expect(furthest(87, end.subarray(0, -30))).toBeLessThan(2e-4)
  await expect.poll(() => atWork).toBe(0)
  // The archive reads four sounds at a time. The limit is looser than that, but twenty decoders
  // left open would exceed it.
  expect(most).toBeLessThan(8)
})

test('a project is read in the order of its coming, and what somebody tries before the rest of it', async () => {
  const { loans } = connect(new SoundArchive(new MemorySampleStore()))
  const opened: string[] = []
  // Holds back every source until it is resolved, so the first recordings keep the readers busy
  // while others queue up.
  const start = Promise.withResolvers<void>()
  const lend = (name: string, isAwaited = false) => {
    const open = async () => {
      opened.push(name)
      await start.promise
      return source(sampleRate, [], pieceFrames)
    }
    // The first letter's code serves as the audio number, so names must start with different
    // letters.
    const lent = loans.lend(name.charCodeAt(0), name, open)
    if (isAwaited) loans.hurry(name.charCodeAt(0))
    return lent
  }
  const project = ['a', 'b', 'c', 'd', 'e', 'f'].map((name) => lend(name))
  // Time enough for e and f to be opened, if more than four were read at once.
  await new Promise((resolve) => setTimeout(resolve, 50))
  const others = [lend('g'), lend('preview', true), lend('next preview', true)]
  start.resolve()
  await Promise.all([...project, ...others])
  // The preview hurried last goes first, then the earlier one. The rest follow in the order in
  // which they were lent.
  expect(opened).toEqual(['a', 'b', 'c', 'd', 'next preview', 'preview', 'e', 'f', 'g'])
})
