/*
 * Checks that the sampler plays correctly while its recordings arrive in blocks from outside,
 * early, late or not at all. StoredRun stands between a test and the engine: it notes the blocks
 * that the engine orders, holds them back for the latency and supplies them as its own time moves
 * on with the rendered frames. Most comparisons render the same notes with and without latency and
 * expect equal sound. Tests set the latency after open, so that whatever is ordered while opening
 * arrives at once.
 */
import type { AudioWanted } from '@quavella/korvane_flat/FlatAudio'
import { expect, test } from 'vitest'
import { EngineRun, largestStep, noteRegion, sampleRate, sine, unity } from '../testing/EngineRun.ts'
import { keyMapSample, keyMapZone } from '../testing/InstrumentRun.ts'

const second = sampleRate
const blockFrames = 16384

/** An engine whose recordings lie outside. The latency is in frames; infinite storage never answers. */
class StoredRun {
  readonly run: EngineRun
  readonly ordered: string[] = []
  latency = 0
  /** Samples that the engine holds. */
  held = 0
  private readonly recordings: readonly Float32Array[]
  /**
   * Blocks on their way, with the frame from which they may be delivered.
   */
  private due: { readonly at: number; readonly audio: number; readonly index: number }[] = []
  private now = 0

  constructor(recordings: readonly Float32Array[], mostSamples?: number) {
    this.recordings = recordings
    this.run = new EngineRun({ order: (wanted) => this.take(wanted), mostSamples })
  }

  open(keyMap: object, ...notes: readonly number[]): this {
    // Recordings count from 0 in the key map but from 1 as audio, so bring takes 1 off again.
    const samples = Object.fromEntries(this.recordings.map((_, i) => [`${i}`, i + 1]))
    const instrument = { engine: 'sampler1', controls: {}, data: JSON.stringify(keyMap), samples }
    this.run.open([{ instrument, noteRegions: notesOf(notes) }])
    // Tells the engine only how long each recording is. The sound itself comes when it is ordered.
    for (const [i, { length: frames }] of this.recordings.entries())
      this.run.supply({ type: 'AudioAnnounce', audio: i + 1, channels: 1, frames, blockFrames })
    this.bring()
    return this
  }

  /**
   * Delivers before each 128 frames, so a block arrives at the first step at or after its time. A
   * shorter last step still moves the time on by 128: 200 frames count as 256.
   */
  play(frames: number): Float32Array {
    const left = new Float32Array(frames)
    for (let at = 0; at < frames; at += 128) {
      this.bring()
      left.set(this.run.render(Math.min(128, frames - at))[0], at)
      this.now += 128
    }
    return left
  }

  start(pitch: number): this {
    this.run.ask({ type: 'UserStartNote', runtime: 1, track: 1, note: pitch, pitch, velocity: 1 })
    this.bring()
    return this
  }

  stop(pitch: number): this {
    this.run.ask({ type: 'UserStopNote', runtime: 1, track: 1, note: pitch, stopType: 0 })
    return this
  }

  mute(muted: boolean): this {
    const tracks = [{ id: 1, channel: { ...unity, muted } }]
    this.run.ask({ type: 'ProjectChange', runtime: 1, difference: { tracks } })
    this.bring()
    return this
  }

  /** Left of so many seconds, as offline engines render them: they wait for what is missing. */
  mix(seconds: number): Float32Array {
    // Time stands still in here, so this needs a latency of 0. Blocks that are due later would
    // never come, and the loop would not end.
    this.run.ask({ type: 'RenderStart', runtime: 1, start: 0, end: seconds, blockFrames })
    const pieces: number[] = []
    while (pieces.length < seconds * sampleRate) {
      // Only events from here on are read below, so no piece is taken twice.
      const answered = this.run.events.length
      try {
        this.run.ask({ type: 'RenderNext', runtime: 1 })
      } catch {
        // A failed request means that blocks are missing. They are delivered, and the next round
        // asks again.
        this.bring()
      }
      for (const event of this.run.events.slice(answered))
        if (event.type === 'CommandResult' && event.block) pieces.push(...(event.block.channels[0] ?? []))
    }
    return Float32Array.from(pieces.slice(0, seconds * sampleRate))
  }

  private take({ blocks, spare }: AudioWanted): void {
    this.ordered.push(...blocks.map(({ audio, index }) => `${audio}:${index}`))
    // The latency is fixed when a block is ordered, so changing it later leaves blocks alone that
    // are on their way. An infinite one is never due.
    this.due.push(...blocks.map((place) => ({ ...place, at: this.now + this.latency })))
    for (const { length } of spare) this.held -= length
  }

  private bring(): void {
    const due = this.due.filter(({ at }) => at <= this.now)
    // Taken off the list before anything is supplied, so that an order made in answer to a block
    // is kept for the next delivery.
    this.due = this.due.filter((place) => !due.includes(place))
    for (const { audio, index } of due) {
      const start = index * blockFrames
      // The last block of a recording may be shorter, and held counts what was really supplied.
      const samples = this.recordings[audio - 1]?.slice(start, start + blockFrames) ?? new Float32Array()
      this.held += samples.length
      this.run.supply({ type: 'AudioBlock', audio, index, channels: [samples] })
    }
  }
}

/** Held for four beats each, from beat 1 on: half a second at 120 beats a minute. */
const notesOf = (pitches: readonly number[]) => [
  noteRegion({
    length: 64,
    windowLength: 64,
    notes: Float64Array.from(pitches.flatMap((pitch, i) => [1 + 4 * i, 4, pitch, 1])),
  }),
]

/** A recording for each octave from C1 on, which all keys of the octave play, and another one over all keys. */
const octaves = [1, 2, 3, 4]
const octaveMap = {
  samples: octaves.map((octave, i) => keyMapSample(i, { root: `C${octave}` })),
  zones: octaves.map((octave, i) => keyMapZone(i, { key: `C${octave}-B${octave}` })),
}
const long = octaves.map(() => sine(440, 10 * second))
const single = (fields: Readonly<Record<string, string>> = {}) => ({
  samples: [keyMapSample(0, { root: 'C1', ...fields })],
  zones: [keyMapZone(0)],
})

test('of many recordings only those lie ready that notes need soon, or keys in reach', () => {
  // Key 60 is C3, the third recording, and comes first, at beat 1. Keys 48 and 36 follow at beats
  // 5 and 9, too late to be ordered yet.
  const stored = new StoredRun(long, 10 * blockFrames).open(octaveMap, 60, 48, 36)
  expect(stored.ordered).toEqual(['3:0', '3:1'])
  stored.run.ask({ type: 'UserSetKeys', runtime: 1, keys: { track: 1, velocity: 1 } })
  // The highest key of each octave reads nearly twice as fast.
  const beginnings = octaves.flatMap((audio) => [0, 1, 2, 3].map((block) => `${audio}:${block}`))
  // Sixteen blocks in all, each ordered once, although the limit is ten: keys in reach may go
  // beyond it.
  expect(stored.ordered.toSorted()).toEqual(beginnings)
  expect(largestStep(stored.start(80).play(128))).toBeGreaterThan(0)
  stored.run.ask({ type: 'UserSetKeys', runtime: 1, keys: undefined })
  stored.run.ask({ type: 'TransportPlay', runtime: 1 })
  stored.play(9 * second)
  // The last note ends at beat 13, after 6.5 seconds. By then the engine must have given blocks
  // back, down to two above its limit.
  expect(stored.held).toBeLessThanOrEqual(12 * blockFrames)
})

test.each([
  ['over the whole keyboard', single(), [36, 60, 72]],
  ['three octaves up', single(), [72, 75]],
  ['round a loop', single({ loop: '0.5-0.9', crossfade: '0.2' }), [36, 50]],
  ['round the loop of a whole recording', single({ loop: '0-0' }), [60, 62]],
])('storage that takes a sixth of a second is not heard %s, nor in a mix', (_, keyMap, notes) => {
  const play = (latency: number) => {
    // Twenty seconds are needed for the highest key: 75 lies 39 semitones above the root and reads
    // about 9.5 times as fast, so its two seconds use up 19. Room for only two blocks forces new
    // orders while it plays.
    const stored = new StoredRun([sine(440, 20 * second)], 2 * blockFrames).open(keyMap, ...notes)
    stored.latency = latency
    stored.run.ask({ type: 'TransportPlay', runtime: 1 })
    return stored.play(6 * second)
  }
  const expected = play(0)
  // Guards against two silent results that would be equal as well.
  expect(largestStep(expected)).toBeGreaterThan(0.01)
  expect(play(second / 6)).toEqual(expected)
  const mixed = new StoredRun([sine(440, 20 * second)], 2 * blockFrames).open(keyMap, ...notes).mix(6)
  expect(mixed).toEqual(expected.subarray(0, mixed.length))
})

test('a note whose recording is late begins with its beginning', () => {
  // Dies away quickly, so a start from anywhere but the beginning would show in the comparison.
  const stroke = Float32Array.from({ length: second }, (_, i) => Math.exp(-i / 2000) * Math.sin(i / 20))
  const struck = (latency: number) => {
    const stored = new StoredRun([stroke]).open(single({ oneshot: 'true' }))
    stored.latency = latency
    return stored.start(36).play(second / 2)
  }
  // A whole number of steps of 128 frames, so that the late sound is shifted by exactly this much.
  const late = 128 * 40
  expect(struck(late).subarray(late, late + 9600)).toEqual(struck(0).subarray(0, 9600))
})

test('a key that is let go before its recording comes sounds as long as it was held', () => {
  const tap = (latency: number) => {
    const stored = new StoredRun(long).open(single())
    stored.latency = latency
    // Let go after 30 steps, ten before the recording arrives. The late sound must still last 30
    // steps, just 40 later.
    const held = stored.start(36).play(128 * 30)
    return Float32Array.of(...held, ...stored.stop(36).play(second / 2))
  }
  const late = 128 * 40
  expect(tap(late).subarray(late)).toEqual(tap(0).subarray(0, -late))
})

test.each([
  ['comes in as soon as its recording is here', { loop: '0.5-1.5' }, true],
  ['that dies away does not', { loop: '0.5-1.5', fadeoutduration: '2' }, false],
  ['that was struck does not', {}, false],
])('a held note %s', (_, fields, comes) => {
  // No audio belongs to the sample yet, so the note begins without a recording. The change below
  // provides one in the middle of it.
  const instrument = { engine: 'sampler1', controls: {}, data: JSON.stringify(single(fields)), samples: {} }
  // From beat 0 for four beats, which end after two seconds.
  const notes = Float64Array.of(0, 4, 36, 1)
  const run = new EngineRun({ order: () => {} }).open([{ instrument, noteRegions: [noteRegion({ notes })] }])
  run.play(second / 2)
  const difference = { tracks: [{ id: 1, instrument: { samples: { 0: 1 } } }] }
  run.ask({ type: 'ProjectChange', runtime: 1, difference })
  run.audio(1, sine(440, 2 * second))
  expect(largestStep(run.render(second)[0]) > 0.01).toBe(comes)
  // Looks at 2.5 to 3.5 seconds, after the end of the note: one that came in late must still stop
  // in time.
  expect(largestStep(run.render(2 * second)[0].subarray(second))).toBe(0)
})

test('keys in reach sound without a hole from storage that takes half a second', () => {
  const press = (latency: number, pitch: number) => {
    const stored = new StoredRun(long).open(octaveMap)
    stored.run.ask({ type: 'UserSetKeys', runtime: 1, keys: { track: 1, velocity: 1 } })
    // Lets the beginnings arrive while the latency is still 0. Only what follows them is slow.
    stored.play(128)
    stored.latency = latency
    return stored.start(pitch).play(2 * second)
  }
  // The lowest, a middle and the highest key of one recording; 47 reads it about 1.89 times as
  // fast and so runs out of ready blocks first.
  for (const pitch of [36, 42, 47]) expect(press(second / 2, pitch)).toEqual(press(0, pitch))
})

test('a track that was muted goes on at once with the notes that it holds', () => {
  const stored = new StoredRun(long).open(octaveMap, 60).mute(true)
  stored.run.ask({ type: 'TransportPlay', runtime: 1 })
  // Leads into the middle of the note, which lasts from 0.5 to 2.5 seconds, so its start can't be
  // what makes it sound again.
  stored.play(second)
  expect(largestStep(stored.mute(false).play(second / 10))).toBeGreaterThan(0.01)
})

test.each(['true', 'false'])(
  'storage that breaks down leaves no click and no note behind (one-shot: %s)',
  (oneshot) => {
    const keyMap = { ...octaveMap, samples: octaveMap.samples.map((sample) => ({ ...sample, oneshot })) }
    const stored = new StoredRun(octaves.map(() => sine(440, 3 * second))).open(keyMap).start(36)
    stored.play(second / 10)
    stored.latency = Number.POSITIVE_INFINITY
    const rest = stored.play(2 * second)
    expect(largestStep(rest)).toBeLessThan(0.04)
    expect(largestStep(rest.subarray(second))).toBe(0)
    // A key struck while nothing arrives stays silent.
    expect(largestStep(stored.start(48).play(second))).toBe(0)
    stored
      .stop(36)
      .stop(48)
      .play(3 * second)
    stored.latency = 0
    // Storage answers again, but the old notes must not come back.
    expect(largestStep(stored.play(second))).toBe(0)
    // Uses a third recording, as orders for the other two may still be waiting for ever.
    expect(largestStep(stored.start(60).play(second / 10))).toBeGreaterThan(0)
  },
)
