/*
 * Drives a whole engine through its commands and judges it by the samples and events that come
 * out. A test builds an EngineRun, gives it audio and a project, sends commands with `ask`, and
 * moves time on by `play` or `render`, which return the left and right output. Time advances with
 * the frames rendered, so the order of `ask` and `render` decides at which frame a command takes
 * effect. Impulses show where something sounds, sines show how loud it is, and the largest step
 * between neighbouring samples shows clicks. The frame numbers rest on 48000 frames a second and,
 * where no tempo is given, on 120 beats a minute, so that one beat is 24000 frames.
 */
import type { FlatInsert } from '@quavella/korvane_flat/FlatProject'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { limiterLatency } from '../dsp/dynamics/PeakLimiter.ts'
import { freshStock, type Stock } from '../dsp/Stock.ts'
import {
  audioRegion,
  channel,
  EngineRun,
  impulses,
  largestStep,
  levelAt,
  noteRegion,
  peaksOf,
  project,
  sampleRate,
  sine,
  unity,
} from '../testing/EngineRun.ts'
import { MadeEffect } from '../workshop/MadeEffect.ts'
import { atOnce, type Supplier, WorkshopSupplier } from '../workshop/Supplier.ts'

const second = sampleRate
/**
 * The level of one side when a mono track is panned to the centre, about 0.7071.
 */
const half = Math.SQRT1_2
const boost = { id: 1, name: 'equalizerfx', controls: { on: 1, band1: 3 } }
const limiter = { id: 2, name: 'w1limiterfx', controls: { on: 1 } }
const echo = { id: 4, name: 'slapbackfx', controls: { on: 1 } }
/**
 * Its own id makes it a different insert from `limiter`, so that the two can change places in a
 * chain.
 */
const secondLimiter = { ...limiter, id: 3 }

describe('where audio sounds', () => {
  const click = impulses(second, 0)

  // A place is the beat's distance from the start of the project, in seconds, times 48000,
  // rounded. At 100 bpm beat 3 is 1.8 s or 86400. At 130 bpm a beat is 22153.85 frames, so the
  // passes of a repeated region must be rounded one by one from the exact time: the sixth falls on
  // 110769, while five rounded beats would add up to 110770.
  test.each([
    ['at a tempo', { bpm: 100, startBeat: 0 }, { startBeat: 3 }, [86400]],
    ['after a pickup', { bpm: 120, startBeat: -2 }, { startBeat: 0 }, [48000]],
    ['between frames', { bpm: 130, startBeat: 0 }, { startBeat: 1 }, [22154]],
    [
      'repeated, each time where it belongs',
      { bpm: 130, startBeat: 0 },
      { startBeat: 0, dataEnd: 60 / 130, length: 6 },
      [0, 22154, 44308, 66462, 88615, 110769],
    ],
    [
      'repeated without end',
      { bpm: 120, startBeat: 0 },
      { startBeat: 1, dataEnd: 0.5, length: 2 ** 53 },
      [24000, 48000, 72000, 96000, 120000],
    ],
    ['not when muted', { bpm: 120, startBeat: 0 }, { muted: true }, []],
  ])('%s', (_, tempo, region, places) => {
    const run = new EngineRun().audio(1, click).open([{ audioRegions: [audioRegion(region)] }], tempo)
    // 2.6 seconds are 124800 frames, just enough for the last expected places, 110769 and 120000.
    // The region of 2 ** 53 beats also shows that its passes are not laid out in advance.
    expect(peaksOf(run.play(2.6 * second)[0])).toEqual(places)
  })

  test('the cycle jumps at its very end, again and again, but not from behind it', () => {
    const marks = impulses(4 * second, 24000, 47700, 48000, 100000)
    const run = new EngineRun()
      .audio(1, marks)
      .open([{ audioRegions: [audioRegion({ dataEnd: 4, length: 8 })] }])
    // Beats 1 to 2 are frames 24000 to 48000, and the end itself no longer belongs to the cycle.
    // At output frame 48000 the source is therefore back at 24000, and its mark sounds there. The
    // mark at 47700 comes again at 71700 and 95700, one cycle length of 24000 apart.
    run.ask({ type: 'TransportSetCycleMode', runtime: 1, enabled: true, startBeat: 1, endBeat: 2 })
    expect(peaksOf(run.play(2 * second)[0])).toEqual([24000, 47700, 48000, 71700, 72000, 95700])
    // The 96000 frames played so far end exactly where the next jump is due, so it takes one more
    // render for that jump to happen and be reported at time 2.
    run.render(1280)
    // Second 2 is frame 96000, behind the end of the cycle. Playback must run on from there
    // instead of jumping back, so the mark at 100000 is heard after 4000 frames.
    run.ask({ type: 'TransportSeek', runtime: 1, position: 2 })
    expect(peaksOf(run.render(second)[0])).toEqual([4000])
    expect(run.reports().map(({ position, time }) => [position, time])).toEqual([
      [0, 0],
      [0.5, 1],
      [0.5, 1.5],
      [0.5, 2],
      [2, 2 + 1280 / sampleRate],
    ])
  })

  test('a project of hours still hits its frame', () => {
    const run = new EngineRun()
      .audio(1, click)
      .open([{ audioRegions: [audioRegion({ startBeat: 100_001 })] }])
    // Beat 100001 lies at 50000.5 s, half a second or 24000 frames after this position. At such
    // distances a time kept with too little precision would miss the frame.
    run.ask({ type: 'TransportSeek', runtime: 1, position: 50_000 })
    expect(peaksOf(run.play(second)[0])).toEqual([24000])
  })
})

describe('how audio sounds', () => {
  test('every stage has its level', () => {
    const tone = sine(1000, second)
    // Gives the left and right level relative to the tone's own amplitude of 0.5, so 1 means that
    // the stage passed it unchanged.
    const levels = (track: Parameters<typeof channel>[0], rest = {}) => {
      const run = new EngineRun()
        .audio(1, tone)
        .open([{ channel: channel(track), audioRegions: [audioRegion()] }], rest)
      return run.play(second).map((side) => levelAt(1000, side) / 0.5)
    }
    const near = (left: number, right: number) => [expect.closeTo(left, 4), expect.closeTo(right, 4)]
    expect(levels({})).toEqual(near(half, half))
    expect(levels({ pan: 0 })).toEqual(near(1, 0))
    expect(levels({ pan: 1 })).toEqual(near(0, 1))
    // Pre-gain and volume add up in decibels: 3 - 6 = -3, a factor of about 0.708 on top of the
    // centre's 0.7071.
    expect(levels({ volume: -6, preGain: 3 })).toEqual(near(half * 10 ** (-3 / 20), half * 10 ** (-3 / 20)))
    expect(levels({ muted: true })).toEqual(near(0, 0))
    // The send adds a second copy of the track through the bus. The copy is in phase with the
    // direct sound, so the level doubles.
    expect(levels({ sends: [0] }, { buses: [channel()] })).toEqual(near(2 * half, 2 * half))
    // A send of -20 adds nothing that four decimals could show, whereas a volume of -20, as on the
    // master below, is a factor of 0.1.
    expect(levels({ sends: [-20] }, { buses: [channel()] })).toEqual(near(half, half))
    expect(levels({ sends: [0] }, { buses: [channel({ muted: true })] })).toEqual(near(half, half))
    expect(levels({ pan: 0 }, { master: channel({ volume: -20 }) })).toEqual(near(0.1, 0))
    // An effect whose name is unknown lets the sound through unchanged; it neither silences the
    // track nor makes the project fail.
    expect(levels({ inserts: [{ id: 1, name: 'nobody knows', controls: { on: 1 } }] })).toEqual(
      near(half, half),
    )
  })

  test('solo silences the other tracks, not the buses', () => {
    const regions = (id: number) => [audioRegion({ id, audio: id })]
    const run = new EngineRun()
      .audio(1, sine(500, second))
      .audio(2, sine(1500, second))
      .audio(3, sine(2500, second))
      .open(
        [
          { channel: channel({ soloed: true, sends: [0] }), audioRegions: regions(1) },
          { audioRegions: regions(2) },
          { channel: channel({ soloed: true, muted: true }), audioRegions: regions(3) },
        ],
        { buses: [channel()] },
      )
    const [left] = run.play(second)
    // The first track gives 0.5 × 0.7071 directly and the same again through the bus, which adds
    // up to 0.7071. A bus silenced by the solo would leave only half of that. The third track is
    // soloed and muted at once, and there the mute wins.
    expect([500, 1500, 2500].map((frequency) => levelAt(frequency, left))).toEqual([
      expect.closeTo(half, 4),
      expect.closeTo(0, 4),
      expect.closeTo(0, 4),
    ])
  })

  test.each([22050, 44100, 48000, 96000])('audio of %i Hz keeps its pitch, level and purity', (rate) => {
    const run = new EngineRun()
      .audio(1, [sine(3000, 2 * rate, 0.5, rate), sine(5000, 2 * rate, 0.5, rate)], rate)
      .open([{ audioRegions: [audioRegion({ dataEnd: 2, length: 4 })] }])
    // Half a second holds 1500 whole periods of 3000 Hz, so the window rendered next starts at the
    // same phase as `pure` and can be compared with it sample by sample.
    run.play(second / 2)
    const [left, right] = run.render(second)
    expect(levelAt(3000, left)).toBeCloseTo(0.5, 3)
    expect(levelAt(5000, right)).toBeCloseTo(0.5, 3)
    const pure = sine(3000, second)
    const error = Math.max(...left.map((sample, i) => Math.abs(sample - (pure[i] as number))))
    // Audio at the engine's own rate may differ by rounding only. Other rates must be
    // interpolated, which leaves a small error.
    expect(error).toBeLessThan(rate === sampleRate ? 1e-6 : 1e-3)
  })

  test('fades are straight lines inside the region', () => {
    // Half a beat of fade-in is 12000 frames, so frame 6000 stands at 0.5. The fade-out takes the
    // last 24000 of the region's 48000 frames, so it is at 0.5 at frame 36000 and reaches 0 at
    // 48000. One frame more than a second is played so that this last place can be read.
    const region = audioRegion({ fadeInBeats: 0.5, fadeOutBeats: 1 })
    const run = new EngineRun().audio(1, new Float32Array(second).fill(1)).open([{ audioRegions: [region] }])
    const [left] = run.play(second + 1)
    const at = (place: number) => left[place] as number
    expect([0, 6000, 12000, 23999, 36000, 48000].map(at)).toEqual(
      [0, 0.5, 1, 1, 0.5, 0].map((value) => expect.closeTo(value, 4)),
    )
  })

  test('what has not come is silent, and fades in as soon as it comes', () => {
    const run = new EngineRun().open([{ audioRegions: [audioRegion()] }])
    expect(peaksOf(run.play(12800)[0])).toEqual([])
    run.supply({ type: 'AudioAnnounce', audio: 1, channels: 1, frames: second, blockFrames: 24000 })
    // Block 1 begins at frame 24000 of the audio, and playback has reached 12800, so the sound is
    // due 24000 - 12800 = 11200 frames into the next render. Block 0 is left out, and its time
    // stays silent.
    run.supply({ type: 'AudioBlock', audio: 1, index: 1, channels: [new Float32Array(24000).fill(0.5)] })
    const [left] = run.render(24000)
    // A precision of -3 allows 500 frames either way, which leaves room for the fade. The step
    // limit of 0.004 spreads the rise to 0.5 over at least 125 frames.
    expect(left.findIndex((sample) => sample > 0)).toBeCloseTo(11200, -3)
    expect(largestStep(left)).toBeLessThan(0.004)
    expect(left.at(-1)).toBe(0.5)
  })

  test('a repeated piece of a long recording is ordered where it sounds next, not whole', () => {
    const ordered: number[] = []
    const run = new EngineRun({
      order: ({ blocks }) => void ordered.push(...blocks.map(({ index }) => index)),
    })
    run.supply({ type: 'AudioAnnounce', audio: 1, channels: 1, frames: 100 * second, blockFrames: second })
    run.open([{ audioRegions: [audioRegion({ dataStart: 10, dataEnd: 90, length: 1000 })] }])
    // A pass lasts 80 s, from 10 to 90 in the recording. At 79.9 s the source stands at 89.9, in
    // block 89, and a tenth of a second later the next pass begins at block 10. The list must
    // match exactly, so blocks from the middle of the recording or a second order for the same
    // block would fail the test.
    run.ask({ type: 'TransportSeek', runtime: 1, position: 79.9 })
    expect(ordered).toEqual([10, 11, 12, 13, 89])
  })

  test('a region that begins too far away for its passes to be counted holds nothing up', () => {
    // At 0.002 bpm a beat lasts 30000 s, so the region begins 3e11 s before the start. With one
    // frame to a pass that makes about 1.4e16 passes, more than the 2 ** 53 up to which a double
    // counts in ones. A loop that adds one to such a number would stand still, so what counts here
    // is that `play` returns at all.
    const region = audioRegion({ startBeat: -1e7, length: 2e7, dataEnd: 1 / second })
    const run = new EngineRun().audio(1, sine(100, second)).open([{ audioRegions: [region] }], { bpm: 0.002 })
    expect(run.play(second)[0]).toHaveLength(second)
  })

  test.each([Number.NaN, Number.POSITIVE_INFINITY])(
    'a sample of %f in a file spoils nothing else',
    (sample) => {
      const damaged = new Float32Array(second)
      damaged[5000] = sample
      const run = new EngineRun()
        .audio(1, sine(100, second))
        .audio(2, damaged)
        .open([{ audioRegions: [audioRegion()] }, { audioRegions: [audioRegion({ audio: 2 })] }])
      // The damaged track is otherwise all zeros, so the sum must equal the sine alone, also at
      // frame 5000 and in the frames after it. NaN or infinity reaching the mix would spread to
      // whatever is added to it.
      expect(run.play(second)[0]).toEqual(sine(100, second))
    },
  )
})

describe('no clicks', () => {
  /** Slow enough that a step of a hundredth can only be a click. */
  const tone = sine(100, 4 * second, 0.5)
  // The largest step allowed, about 0.017: the tone's own steepest step of 0.0065, plus 0.0104 for
  // fading its full 0.5 in a straight line over 48 frames, one millisecond. A harder cut goes
  // beyond it.
  const smooth = 0.5 * ((2 * Math.PI * 100) / sampleRate) + 0.5 / 48

  const region = audioRegion({ dataEnd: 4, length: 8 })
  // Leaves the tone at an uneven place. Together with the 1280 frames that the test renders first,
  // an action comes at frame 13403, which is 27 periods of 480 frames and 443 more, and so not at
  // a zero crossing where a cut could go unnoticed.
  const playing = () => {
    const run = new EngineRun().audio(1, tone).open([{ audioRegions: [region] }])
    run.play(12123)
    return run
  }

  // An action that renders something itself returns those samples, and the test puts them between
  // what it heard before and after. Samples rendered but not returned would leave a gap that looks
  // like a click. Other return values are ignored.
  test.each<[string, (run: EngineRun) => unknown]>([
    ['pause', (run) => run.ask({ type: 'TransportPause', runtime: 1 })],
    ['seek', (run) => run.ask({ type: 'TransportSeek', runtime: 1, position: 1.2345 })],
    [
      'cycle',
      (run) =>
        run.ask({ type: 'TransportSetCycleMode', runtime: 1, enabled: true, startBeat: 0.13, endBeat: 1.01 }),
    ],
    ['dispose', (run) => run.ask({ type: 'RuntimeDispose', runtime: 1 })],
    [
      'remove the track',
      (run) => run.ask({ type: 'ProjectChange', runtime: 1, difference: { removedTracks: [1] } }),
    ],
    [
      'cut the region short',
      (run) =>
        change(run, { audioRegions: { put: [{ ...region, length: 1.5, dataEnd: 0.75 }], removed: [] } }),
    ],
    [
      'move the region',
      (run) => change(run, { audioRegions: { put: [{ ...region, startBeat: 0.1 }], removed: [] } }),
    ],
    ['remove the region', (run) => change(run, { audioRegions: { put: [], removed: [1] } })],
    [
      'remove the region just after a pause',
      (run) => {
        run.ask({ type: 'TransportPause', runtime: 1 })
        const [between] = run.render(128)
        change(run, { audioRegions: { put: [], removed: [1] } })
        return between
      },
    ],
    [
      'come round to where playback once began',
      (run) => {
        run.ask({ type: 'TransportSetCycleMode', runtime: 1, enabled: true, startBeat: 1, endBeat: 1.2 })
        // Starts at frame 23899, about 100 frames before the cycle begins at 24000. The jump at
        // 28800 then leads back to just behind the place where playback began, and the 9600 frames
        // rendered here contain that jump.
        run.ask({ type: 'TransportSeek', runtime: 1, position: 0.4979 })
        return run.render(9600)[0]
      },
    ],
    [
      'pause just after a jump',
      (run) => {
        run.ask({ type: 'TransportSeek', runtime: 1, position: 1.2345 })
        // 128 frames are less than three milliseconds, so the pause may arrive while the change
        // from the old position to the new one is still being smoothed.
        const [between] = run.render(128)
        run.ask({ type: 'TransportPause', runtime: 1 })
        return between
      },
    ],
    [
      'begin just before the end of a cycle',
      (run) => {
        run.ask({ type: 'TransportSetCycleMode', runtime: 1, enabled: true, startBeat: 1, endBeat: 1.2 })
        // The cycle ends at 0.6 s, so only 288 frames, six milliseconds, lie between the start
        // here and the jump.
        run.ask({ type: 'TransportSeek', runtime: 1, position: 0.594 })
      },
    ],
    [
      'hear a muted track pass where playback once began',
      (run) => {
        run.ask({ type: 'TransportSeek', runtime: 1, position: 0.5 })
        const [first] = run.render(1280)
        change(run, { channel: { muted: true } })
        const [last] = run.render(1280)
        // Playback began at 0.5 s, and this goes back to 0.4 s. The half second rendered after the
        // action passes that place again, this time with the track audible.
        run.ask({ type: 'TransportSeek', runtime: 1, position: 0.4 })
        change(run, { channel: { muted: false } })
        return Float32Array.of(...first, ...last)
      },
    ],
    ['mute', (run) => change(run, { channel: { muted: true } })],
    [
      'mute and hear again, with an echo',
      (run) => {
        change(run, { channel: { muted: true, inserts: [echo] } })
        const [between] = run.render(4811)
        change(run, { channel: { muted: false } })
        return between
      },
    ],
    ['volume', (run) => change(run, { channel: { volume: -20 } })],
    ['pan', (run) => change(run, { channel: { pan: 1 } })],
    ['insert an equalizer', (run) => change(run, { channel: { inserts: [boost] } })],
    ['insert a limiter, which takes time', (run) => change(run, { channel: { inserts: [limiter] } })],
    [
      'insert echoes behind a limiter that is switched off',
      (run) => {
        const off = { ...limiter, controls: { on: 0 } }
        const echoes = { id: 1, name: 'delayfx', controls: { on: 1, time: 0.1 } }
        change(run, { channel: { inserts: [off, echoes] } })
      },
    ],
    ['take a limiter out', changeInserts([limiter], [])],
    ['change the order of effects', changeInserts([limiter, secondLimiter], [secondLimiter, limiter])],
  ])('%s', (_, act) => {
    const run = playing()
    const [before] = run.render(1280)
    const between = act(run)
    const [after] = run.render(second / 2)
    // The three parts are joined before measuring, so that steps at the seams, where the action
    // takes effect, count as well.
    expect(
      largestStep(Float32Array.of(...before, ...(between instanceof Float32Array ? between : []), ...after)),
    ).toBeLessThan(smooth)
    // Comparisons with NaN are false, so a search for the largest step could pass over it. The
    // samples are therefore checked for being finite too.
    expect([...after].every(Number.isFinite)).toBe(true)
  })

  test('a muted track comes back where it would be by now, without what its effects had kept', () => {
    // A note is a group of numbers that starts with its beat, its length in beats and its pitch.
    // This one begins at beat 0 and lasts 3 beats, 72000 frames, so it is still held when its
    // track becomes audible at frame 36000.
    const notes = Float64Array.of(0, 3, 60, 1)
    const echo = { id: 1, name: 'delayfx', controls: { on: 1, time: 0.6, drywetmix: 1 } }
    const run = new EngineRun().audio(1, tone).open([
      { audioRegions: [region] },
      {
        instrument: { engine: 'synth78', controls: { ampsustain: 1 }, data: '', samples: {} },
        noteRegions: [noteRegion({ notes })],
      },
      {
        channel: channel({ ...unity, inserts: [echo] }),
        audioRegions: [{ ...region, dataEnd: 0.3, length: 0.6 }],
      },
    ])
    const loudest = (samples: Float32Array) => Math.max(...samples)
    const only = (id: number) =>
      run.ask({
        type: 'ProjectChange',
        runtime: 1,
        difference: { tracks: [1, 2, 3].map((track) => ({ id: track, channel: { muted: track !== id } })) },
      })
    // No track has the id 0, so this mutes all three.
    only(0)
    expect(loudest(run.play(second / 4)[0])).toBe(0)
    only(1)
    const [left] = run.render(second / 4)
    expect(largestStep(left)).toBeLessThan(smooth)
    // The tone has to continue at the place it would have reached unmuted, not where the mute
    // caught it. The first 1000 frames are left out because the track is still fading in there.
    expect(left.subarray(1000)).toEqual(tone.subarray(second / 4 + 1000, second / 2))
    only(3)
    // This region ended at 0.3 s, frame 14400, and the window starts at 24000. With the mix fully
    // on the effect, only an echo kept from the muted time could sound here, and there must be
    // none.
    expect(loudest(run.render(second / 4)[0].subarray(1000))).toBe(0)
    only(2)
    // The note started while its track was muted and has no new start in this window, so it is
    // heard only if the engine picks up notes that are already under way.
    expect(loudest(run.render(second / 4)[0])).toBeGreaterThan(0.1)
  })

  test('a volume drag leaves the sound itself alone', () => {
    const still = playing()
    const dragged = playing()
    for (let step = 0; step < 20; step++) {
      change(dragged, { channel: { volume: -step } })
      dragged.render(640)
      still.render(640)
    }
    // Returns to the starting volume, and the 1024 frames after it let the smoothing settle. From
    // then on both runs must agree to the last bit, which shows that the drag moved the gain but
    // not the position in the audio.
    change(dragged, { channel: unity })
    dragged.render(1024)
    still.render(1024)
    expect(dragged.render(1024)).toEqual(still.render(1024))
  })

  test('edits elsewhere change no sample, and loading the same project again changes none either', () => {
    const still = playing()
    const edited = playing()
    const other = audioRegion({ id: 2, startBeat: 100 })
    change(edited, { audioRegions: { put: [other], removed: [] } })
    edited.ask({
      type: 'ProjectChange',
      runtime: 1,
      difference: { tracks: [{ id: 9, audioRegions: { put: [other], removed: [] } }] },
    })
    expect(edited.render(2560)).toEqual(still.render(2560))
    // The region is a new object with the same content. Playback goes on without any change, so
    // equality must be judged by content and not by identity.
    edited.ask({ type: 'ProjectLoad', runtime: 1, project: project([{ audioRegions: [{ ...region }] }]) })
    expect(edited.render(2560)).toEqual(still.render(2560))
  })

  test('a split is not heard', () => {
    // The cut at beat 1.3 is 0.65 s, frame 31200. The second piece takes up the recording at that
    // same moment, so the join must be exact, without a fade on either side.
    const cut = 1.3
    const pieces = [
      audioRegion({ dataEnd: cut / 2, length: cut }),
      audioRegion({ id: 2, dataStart: cut / 2, dataEnd: 4, startBeat: cut, length: 8 - cut }),
    ]
    const whole = new EngineRun()
      .audio(1, tone)
      .open([{ audioRegions: [region] }])
      .play(2 * second)
    const split = new EngineRun()
      .audio(1, tone)
      .open([{ audioRegions: pieces }])
      .play(2 * second)
    expect(split).toEqual(whole)
  })
})

test('tracks and sends stay together when an effect takes time, and an offline render begins on time', () => {
  const inserts = [limiter]
  // The impulse reaches the output three ways: through the first track's limiter, directly from
  // the second track, and from the second track through the limiter on the bus. Without
  // compensation they would arrive at different frames.
  const tracks = [{ channel: channel({ ...unity, inserts }) }, { channel: channel({ ...unity, sends: [0] }) }]
  const run = new EngineRun().audio(1, impulses(second, 1000)).open(
    tracks.map((track) => ({ ...track, audioRegions: [audioRegion()] })),
    { buses: [channel({ inserts })] },
  )
  // The end at 0.5 s is exactly one block of 24000 frames, so a single request brings the whole
  // range.
  run.ask({ type: 'RenderStart', runtime: 1, start: 0, end: 0.5, blockFrames: 24000 })
  run.ask({ type: 'RenderNext', runtime: 1 })
  const answer = run.events.at(-1)
  if (answer?.type !== 'CommandResult' || !answer.block) throw new Error('No block')
  const [left = new Float32Array()] = answer.block.channels
  expect(peaksOf(left, 0.01)).toEqual([1000])
  // More than 2 at one frame needs all three copies to coincide. The peak at 1000 also shows that
  // the delay of the effects has been taken off the start of the render.
  expect(left[1000]).toBeGreaterThan(2)
})

test('nothing clicks while presets follow each other quickly, are undone, or leave with their track or song', () => {
  const ordered: ((stock: Stock) => void)[] = []
  // Keeps the callbacks instead of answering, so an effect arrives only when the test hands it
  // over. A preset can thus be replaced while its effects are still on the way.
  const run = new EngineRun({ effects: { order: (_effect, _values, take) => void ordered.push(take) } })
  const tracks = [unity, unity].map((channel) => ({
    channel,
    audioRegions: [audioRegion({ dataEnd: 4, length: 8 })],
  }))
  run.audio(1, sine(100, 4 * second, 0.2)).open(tracks)
  let made = 0
  let freed = 0
  // One stock serves each effect that is handed over, and its `release` counts how many have been
  // given back.
  const stock: Stock = { ...freshStock, release: () => void freed++ }
  /** Effects come one at a time, as from a workshop. */
  const hear = (blocks: number) =>
    Array.from({ length: blocks }, () => {
      // At most one effect arrives for each 128 frames. The shortest pause between two changes is
      // a single such block, so orders from abandoned presets pile up and come in late.
      const take = ordered.shift()
      if (take) made++
      take?.(stock)
      return [...run.render(128)[0]]
    }).flat()
  const volume = (id: number, decibels: number) => ({
    id,
    name: 'volumefx',
    controls: { on: 1, volume: decibels },
  })
  const delay = { ...limiter, controls: { on: 1, threshold: 0 } }
  const presets = [[volume(11, 6), delay], [volume(12, -12)], [echo, volume(13, 3), boost], []]
  const change = (id: number, preset: number) => {
    const inserts = (presets[preset % presets.length] ?? []).map((insert) => ({
      ...insert,
      id: 100 * id + insert.id,
    }))
    run.ask({ type: 'ProjectChange', runtime: 1, difference: { tracks: [{ id, channel: { inserts } }] } })
  }

  run.play(second / 10)
  const heard: number[] = []
  for (const blocks of [1, 2, 3, 5, 8, 13, 21, 34])
    for (const preset of [0, 1, 2, 1, 0, 3]) {
      change(1, preset)
      // The second track runs one preset ahead and wraps round, so preset 3, the empty one, is
      // paired with preset 0.
      change(2, preset + 1)
      heard.push(...hear(blocks))
    }
  change(1, 2)
  change(2, 2)
  run.ask({ type: 'ProjectChange', runtime: 1, difference: { removedTracks: [2] } })
  heard.push(...hear(200))
  // Two tones of 0.2 step by at most 0.0052 together. The rest of the limit is for gain and for
  // the fades between presets.
  expect(largestStep(Float32Array.from(heard))).toBeLessThan(0.015)
  expect(ordered).toHaveLength(0)
  // Track 1 ended on preset 2, which has three effects, and track 2 is gone. Effects that came for
  // abandoned presets or for the removed track must have been released as well.
  expect(made - freed).toBe(3)
  run.ask({ type: 'RuntimeDispose', runtime: 1 })
  run.render(second / 10)
  expect(freed).toBe(made)
})

test('presets sound the same when their effects have been heard before', () => {
  const rooms = [0, 3].map((type) => ({ id: 20 + type, name: 'roomfx', controls: { type, mix: 0.5 } }))
  const presets = [
    [echo, ...rooms],
    [limiter, boost],
    [...rooms, limiter],
    [boost, echo],
  ]
  const hear = (effects: Supplier) => {
    const run = new EngineRun({ effects }).audio(1, sine(100, 4 * second, 0.2))
    const audioRegions = [audioRegion({ dataEnd: 4, length: 8 })]
    // The second runtime opens after the first has been disposed, so it meets effects that have
    // already sounded in another song.
    return [1, 2].flatMap((runtime) => {
      run.open([{ audioRegions }], {}, runtime)
      run.ask({ type: 'TransportPlay', runtime })
      const song = [0, 1, 2, 0, 3, 1].map((preset) => {
        const tracks = [{ id: 1, channel: { inserts: presets[preset] ?? [] } }]
        run.ask({ type: 'ProjectChange', runtime, difference: { tracks } })
        return run.render(second / 5)
      })
      run.ask({ type: 'RuntimeDispose', runtime })
      return song
    })
  }
  // The spy still calls the real method and records the effect it was called on.
  const lent = vi.spyOn(MadeEffect.prototype, 'begin')
  onTestFinished(() => lent.mockRestore())
  const heard = hear(new WorkshopSupplier((work) => work()))
  // Fewer distinct effects than half the calls means that an effect was on average begun more than
  // twice, so reuse really took place. This is checked before `atOnce` is heard, whose calls would
  // otherwise be able to join the count.
  expect(new Set(lent.mock.contexts).size).toBeLessThan(lent.mock.calls.length / 2)
  expect(heard).toEqual(hear(atOnce))
})

test('effects that follow the beat hold to it, however late the sound comes to them', () => {
  const slicer = { id: 9, name: 'slicerfx', controls: { on: 1, attack: 0.001 } }
  const flat = { ...limiter, controls: { on: 1, threshold: 0 } }
  const steady = new Float32Array(2 * second).fill(0.5)
  const opensAt = (
    inserts: readonly FlatInsert[],
    onBus: readonly FlatInsert[],
    onMaster: readonly FlatInsert[],
  ) => {
    const run = new EngineRun().audio(1, steady).open(
      [
        {
          channel: channel({ ...unity, inserts, sends: [0] }),
          audioRegions: [audioRegion({ dataEnd: 2, length: 4 })],
        },
      ],
      { buses: [channel({ inserts: onBus })], master: channel({ inserts: onMaster }) },
    )
    const [left] = run.play(second)
    // Skips whatever opened before frame 20000 and finds the opening that belongs to beat 1, at
    // 24000.
    return left.findIndex((sample, i) => i > 20_000 && sample > 0.4)
  }
  const expected = second / 2 + limiterLatency
  for (const [inserts, onBus, onMaster] of [
    [[slicer, flat], [slicer], []],
    [[flat, slicer], [slicer], []],
    [[flat], [], [slicer]],
  ] as const) {
    const place = opensAt(inserts, onBus, onMaster)
    // The three chains put the slicer before, behind and after a limiter, but the sound is late by
    // one limiter in each. The margin of 60 frames is smaller than that delay, so a slicer that
    // followed the undelayed beat would be found out.
    expect(Math.abs(place - expected)).toBeLessThan(60)
  }
})

function change(run: EngineRun, difference: object): void {
  run.ask({ type: 'ProjectChange', runtime: 1, difference: { tracks: [{ id: 1, ...difference }] } })
}

/** Lets the first effects sound for a while, and gives what was heard of them. */
function changeInserts(before: readonly FlatInsert[], after: readonly FlatInsert[]) {
  return (run: EngineRun): Float32Array => {
    change(run, { channel: { inserts: before } })
    const [between] = run.render(4800)
    // The first effects have had 4800 frames, a tenth of a second, so they are in full operation
    // when they are replaced.
    change(run, { channel: { inserts: after } })
    return between
  }
}

test('automation moves volume, and gives it back', () => {
  // Pairs of beat and decibels. Two points share beat 1, which makes a jump from -20 to 0 there.
  // Then the line falls to -20 at beat 3, so beat 2, frame 48000, reads -10. Behind the last point
  // its value holds, as at frame 90000.
  const points = Float64Array.of(0, -20, 1, -20, 1, 0, 3, -20)
  const run = new EngineRun().audio(1, new Float32Array(4 * second).fill(1)).open([
    {
      channel: channel({ pan: 0 }),
      audioRegions: [audioRegion({ dataEnd: 4, length: 8 })],
      automations: [{ parameter: 'volume', points }],
    },
  ])
  const [left] = run.play(2 * second)
  const decibels = (place: number) => 20 * Math.log10(left[place] as number)
  expect([0, 20000, 25000, 48000, 72000, 90000].map(decibels)).toEqual(
    [-20, -20, 0, -10, -20, -20].map((value) => expect.closeTo(value, 0)),
  )
  // Without automation the channel's own volume applies again. The value is read near the end of
  // the render, so that the change has time to settle.
  change(run, { automations: [] })
  expect(run.render(4800)[0][4700]).toBeCloseTo(1, 4)
})

test('notes sound from their frame on, live ones at once, also while the transport stands', () => {
  const synth = { engine: 'synth78', controls: {}, data: '', samples: {} }
  const notes = noteRegion({ notes: Float64Array.of(1, 0.5, 60, 1) })
  const run = new EngineRun().open([{ instrument: synth, noteRegions: [notes] }])
  const live = { runtime: 1, track: 1, note: 7 }
  // Gives the first and last frame that can be heard, or -1 for silence, so an upper bound on the
  // last frame also holds when nothing sounds.
  const span = (samples: Float32Array) => {
    const heard = peaksOf(samples, 1e-4)
    return [heard[0] ?? -1, heard.at(-1) ?? -1]
  }
  const [first, last] = span(run.play(2 * second)[0]) as [number, number]
  // Beat 1 is frame 24000. The note lasts half a beat, until 36000, and its release may carry it
  // on, but not up to 60000.
  expect(first).toBeGreaterThanOrEqual(24000)
  expect(first).toBeLessThan(24100)
  expect(last).toBeGreaterThan(36000)
  expect(last).toBeLessThan(60000)

  run.ask({ type: 'TransportPause', runtime: 1 })
  run.ask({ type: 'UserStartNote', ...live, pitch: 64.5, velocity: 0.7 })
  expect(span(run.render(4800)[0])[0]).toBeLessThan(100)
  run.ask({ type: 'UserStopNote', ...live, stopType: 1 })
  expect(span(run.render(9600)[0])[1]).toBeLessThan(1000)
  // The note has already been stopped, so a second stop must pass without an error.
  run.ask({ type: 'UserStopNote', ...live, stopType: 0 })

  // Who taps an engine that has been resting may let go before it wakes.
  run.ask({ type: 'UserStartNote', ...live, pitch: 60, velocity: 1 })
  run.ask({ type: 'UserStopNote', ...live, stopType: 0 })
  const tapped = run.render(second)[0]
  expect(levelAt(261.6, tapped.subarray(0, 4800))).toBeGreaterThan(0.01)
  expect(span(tapped)[1]).toBeLessThan(30000)

  // Second 0.6 is beat 1.2, inside the note. It would go on for almost 6000 frames after the 1280
  // played here, so silence within 1000 shows that removing the instrument ends it.
  run.ask({ type: 'TransportSeek', runtime: 1, position: 0.6 })
  run.play(1280)
  change(run, { instrument: undefined })
  expect(span(run.render(9600)[0])[1]).toBeLessThan(1000)
})

test('once the device has stopped, nothing rings on but a song that plays', () => {
  const tone = sine(200, second)
  const room = { id: 1, name: 'roomfx', controls: { mix: 0.7 } }
  const echo = { id: 2, name: 'delayfx', controls: { time: 0.6, drywetmix: 0.5 } }
  const region = audioRegion({ length: 100 })
  const run = new EngineRun().audio(1, tone).open(
    [
      { audioRegions: [region], channel: channel({ ...unity, inserts: [room] }) },
      { audioRegions: [region], channel: channel({ sends: [0], inserts: [echo] }) },
      {
        instrument: { engine: 'synth78', controls: { amprelease: 1 }, data: '', samples: {} },
        noteRegions: [noteRegion({ notes: Float64Array.of(0, 4, 60, 1) })],
      },
    ],
    { buses: [channel({ inserts: [room] })], master: channel({ inserts: [echo] }) },
  )
  const loudest = ([left]: readonly [Float32Array, Float32Array]) =>
    left.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)
  run.play(second)
  run.ask({ type: 'RuntimeCreate', runtime: 2 })
  run.ask({ type: 'ProjectLoad', runtime: 2, project: project([{ audioRegions: [region] }]) })
  run.play(second / 8, 2)
  run.rest()
  // The second song, which is playing, has to survive the rest at full level.
  expect(loudest(run.render(second / 8))).toBeGreaterThan(0.3)
  run.ask({ type: 'TransportPause', runtime: 1 })
  run.render(second / 8)
  run.ask({ type: 'RuntimeDispose', runtime: 2 })
  // Here the first song has been paused for an eighth of a second and the second disposed without
  // a render in between. Room, echoes and the long synth release still hold sound, on tracks, bus
  // and master, and the rest must clear it down to an exact 0.
  run.rest()
  expect(loudest(run.render(2 * second))).toBe(0)
  expect(loudest(run.play(second / 8))).toBeGreaterThan(0.3)
})

/** They throw when they are played. */
const brokenAutomations = [
  {
    parameter: 'volume',
    points: {
      length: 4,
      // The length promises two points, and the error comes when the value of the first one is
      // read.
      get 1(): number {
        throw new Error('broken')
      },
    } as never,
  },
]

describe('runtimes', () => {
  test('one that follows stays in step through jumps, and takes no orders of its own', () => {
    const marks = [{ audioRegions: [audioRegion({ dataEnd: 4, length: 8 })] }]
    const run = new EngineRun().audio(1, impulses(4 * second, 0, 30000, 60000, 90000)).open(marks)
    run.ask({ type: 'RuntimeCreate', runtime: 2, follows: 1 })
    run.ask({ type: 'ProjectLoad', runtime: 2, project: project(marks) })
    run.ask({ type: 'TransportPlay', runtime: 2 })
    // The leader stands still, so the follower is set to play but reports that it is waiting.
    expect(run.reports(2)).toMatchObject([{ playing: true, buffering: true }])
    run.ask({ type: 'TransportSeek', runtime: 2, position: 3 })
    // The cycle covers frames 24000 to 62400. After the jump the mark at 30000 comes 6000 frames
    // later, at 68400. Each peak is 2 because both runtimes play it at the same frame; a follower
    // out of step would show peaks of 1 at other places.
    run.ask({ type: 'TransportSetCycleMode', runtime: 1, enabled: true, startBeat: 1, endBeat: 2.6 })
    const both = (side: Float32Array) => {
      for (const place of peaksOf(side)) expect(side[place]).toBeCloseTo(2, 4)
      return peaksOf(side)
    }
    expect(both(run.play(2 * second)[0])).toEqual([0, 30000, 60000, 68400])
    run.ask({ type: 'TransportSeek', runtime: 1, position: 1.5 })
    expect(both(run.render(second)[0])).toEqual([18000])
    expect(run.reports(2).at(-1)).toMatchObject({ position: 1.5, playing: true, buffering: false })
    run.ask({ type: 'TransportPause', runtime: 2 })
    run.ask({ type: 'TransportSeek', runtime: 1, position: 1.5 })
    // Pausing does work on the follower. Only the leader's copy is left, so the peak falls from 2
    // to 1.
    expect(run.render(second)[0][18000]).toBeCloseTo(1, 4)
  })

  test('one that follows sounds as late as the effects make its leader', () => {
    const clicks = [{ audioRegions: [audioRegion({ dataEnd: 4, length: 8 })] }]
    const run = new EngineRun().audio(1, impulses(4 * second, 10_000, 50_000, 90_000, 130_000)).open(clicks)
    run.ask({ type: 'RuntimeCreate', runtime: 2, follows: 1 })
    run.ask({ type: 'ProjectLoad', runtime: 2, project: project(clicks) })
    run.ask({ type: 'TransportPlay', runtime: 2 })
    // The marks are 40000 frames apart, like the windows, so each window holds one mark at frame
    // 10000 plus any delay.
    const heard = (frames: number) => peaksOf(run.play(frames)[0], 0.01)
    expect(heard(40_000)).toEqual([10_000])
    change(run, { channel: { inserts: [limiter] } })
    // The limiter sits in the leader alone. A follower that did not wait for it would add a second
    // peak at 10000.
    expect(heard(40_000)).toEqual([10_000 + limiterLatency])
    run.ask({ type: 'TransportPause', runtime: 1 })
    change(run, { channel: { inserts: [] } })
    // The transport is paused, so these frames let the change settle without moving the position,
    // and the next window still starts at 80000.
    run.render(9600)
    expect(heard(40_000)).toEqual([10_000])
  })

  test('every play, pause and seek is reported, whatever came before', () => {
    const run = new EngineRun().open([])
    const heard = (...asked: ('Play' | 'Pause')[]) => {
      const known = run.reports().length
      for (const what of asked) run.ask({ type: `Transport${what}`, runtime: 1 })
      run.render(1280)
      return run
        .reports()
        .slice(known)
        .map(({ playing }) => playing)
    }
    expect(heard('Play')).toEqual([true])
    expect(heard('Play')).toEqual([true])
    // Both commands arrive before the next render and cancel out in effect, yet each gets its
    // report.
    expect(heard('Pause', 'Play')).toEqual([false, true])
    expect(heard('Pause')).toEqual([false])
    run.ask({ type: 'TransportSeek', runtime: 1, position: 2 })
    expect(run.reports().at(-1)).toMatchObject({ position: 2, playing: false })
    // From second 2 to second 7 there is one report at the start and then one for every two
    // seconds, hence 2, 4 and 6. They need not fall exactly on the second, so the positions are
    // rounded.
    run.play(5 * second)
    expect(
      run
        .reports()
        .slice(-3)
        .map(({ position }) => Math.round(position)),
    ).toEqual([2, 4, 6])
  })

  test('a track that fails silences no other, and is reported', () => {
    const run = new EngineRun().audio(1, sine(100, second)).open([])
    // The data cannot be parsed, so this track fails as soon as the change is made, before
    // anything is rendered.
    const instrument = { engine: 'sampler1', controls: {}, data: '{ broken', samples: {} }
    const regions = { put: [audioRegion()], removed: [] }
    const tracks = [
      { id: 1, instrument },
      { id: 2, audioRegions: regions },
    ]
    run.ask({ type: 'ProjectChange', runtime: 1, difference: { tracks } })
    const failures = () => run.events.flatMap((event) => (event.type === 'TrackFailure' ? event.track : []))
    expect(failures()).toEqual([1])
    const heard = () => levelAt(100, run.play(second / 2)[0])
    // The intact track sits at the centre: 0.5 × 0.7071 is about 0.35.
    expect(heard()).toBeCloseTo(0.35, 2)

    run.ask({
      type: 'ProjectChange',
      runtime: 1,
      difference: { tracks: [{ id: 1, automations: brokenAutomations }] },
    })
    expect(heard()).toBeCloseTo(0.35, 2)
    // The second failure arises only while playing, so it can be counted only after `heard` has
    // rendered.
    expect(failures()).toEqual([1, 1])
  })

  test('a track that failed needs no more audio once it is removed', () => {
    const ordered: number[] = []
    const run = new EngineRun({
      order: ({ blocks }) => void ordered.push(...blocks.map(({ index }) => index)),
    })
    run.supply({ type: 'AudioAnnounce', audio: 1, channels: 1, frames: 100 * second, blockFrames: second })
    const region = audioRegion({ dataEnd: 100, length: 200 })
    run.open([{ audioRegions: [region], automations: brokenAutomations }])
    run.play(1280)
    run.ask({ type: 'ProjectChange', runtime: 1, difference: { removedTracks: [1] } })
    run.render(1280)
    // The removed region would have needed block 50 here, since a block holds one second.
    run.ask({ type: 'TransportSeek', runtime: 1, position: 50 })
    expect(ordered).not.toContain(50)
  })

  test('failures are answered, and the engine plays on', () => {
    const run = new EngineRun().audio(1, sine(100, second)).open([{ audioRegions: [audioRegion()] }])
    expect(() => run.ask({ type: 'TransportPlay', runtime: 7 })).toThrow('Unknown runtime 7')
    expect(() => run.ask({ type: 'RuntimeCreate', runtime: 1 })).toThrow('Runtime 1 exists already')
    expect(() =>
      run.ask({ type: 'UserStartNote', runtime: 1, track: 5, note: 1, pitch: 60, velocity: 1 }),
    ).toThrow('Unknown track 5')
    for (const type of ['TransportSeek', 'TransportRecord'] as const)
      expect(() => run.ask({ type, runtime: 1, position: Number.NaN })).toThrow('no second NaN')
    // Disposing a runtime that does not exist is no error, unlike the other commands to unknown
    // runtimes and tracks above.
    run.ask({ type: 'RuntimeDispose', runtime: 7 })
    expect(levelAt(100, run.play(second)[0])).toBeCloseTo(0.5, 3)
  })
})

test('a take knows where it was played, to the sample', () => {
  const run = new EngineRun().open([{ id: 3 }, { id: 4 }])
  const wires = [{ source: 1, destination: 0 }]
  run.ask({ type: 'InputRouteSet', runtime: 1, track: 3, record: true, monitored: true, wires })
  // This track is set to record but has no input wired to it, so it must send no stream events;
  // the loop below expects track 3 throughout.
  run.ask({ type: 'InputRouteSet', runtime: 1, track: 4, record: true, monitored: false, wires: [] })
  run.render(1000)
  run.ask({ type: 'TransportRecord', runtime: 1, position: 1.5 })
  const silent = new Float32Array(10000)
  const [left] = run.render(10000, [silent, impulses(10000, 5000)])
  // Source 1 is the second input channel. Its impulse is heard at the very frame it came in, so
  // monitoring adds no delay.
  expect(peaksOf(left)).toEqual([5000])
  // A jump while recording closes the take and opens another, because one take cannot cover two
  // places. Second 3 is frame 144000.
  run.ask({ type: 'TransportSeek', runtime: 1, position: 3 })
  run.render(1280, [silent, impulses(1280, 100)])
  expect(run.reports().map(({ position, playing }) => [position, playing])).toEqual([
    [1.5, true],
    [3, true],
  ])
  run.ask({ type: 'TransportPause', runtime: 1 })
  run.render(1280)
  const stream = run.events.filter((event) => event.type.startsWith('AudioStream'))
  const takes: number[][] = []
  for (const event of stream) {
    expect(event).toMatchObject({ track: 3 })
    if (event.type === 'AudioStreamStartEvent') takes.push([])
    if (event.type !== 'AudioStreamFrameEvent') continue
    expect(event.channels).toHaveLength(1)
    takes
      .at(-1)
      ?.push(...peaksOf(event.channels[0] as Float32Array).map((place) => place + event.samplePosition))
  }
  expect(takes).toEqual([[72000 + 5000], [144000 + 100]])
  // Cutting 11 characters in front and 5 behind leaves the middle of the name:
  // AudioStreamStartEvent becomes Start.
  expect(stream.map((event) => event.type.slice(11, -5))).toEqual([
    'Start',
    'Frame',
    'Frame',
    'Frame',
    'Frame',
    'Frame',
    'Stop',
    'Start',
    'Frame',
    'Stop',
  ])
})

test('a take lands on what its player heard, however late the effects make that', () => {
  const limiter = { id: 1, name: 'w1limiterfx', controls: { on: 1, threshold: 0 } }
  const open = () =>
    new EngineRun()
      .audio(1, impulses(second, 5000))
      .open([{ audioRegions: [audioRegion()] }, { id: 7 }], { master: channel({ inserts: [limiter] }) })
  // A first run finds out when the listener hears the click. Its output then serves as the input
  // of the second run, like a player who is exactly in time with what they hear.
  const [heard] = open().play(10000)
  const latency = (peaksOf(heard)[0] as number) - 5000
  expect(latency).toBeGreaterThan(100)

  const run = open()
  const wires = [{ source: 0, destination: 0 }]
  run.ask({ type: 'InputRouteSet', runtime: 1, track: 7, record: true, monitored: false, wires })
  run.ask({ type: 'TransportRecord', runtime: 1, position: 0 })
  run.render(10000, [heard])
  run.ask({ type: 'TransportPause', runtime: 1 })
  const blocks = run.events.filter((event) => event.type === 'AudioStreamFrameEvent')
  // Input that arrives during the first `latency` frames answers nothing yet and would belong
  // before frame 0. The take still begins at 0, not at a negative position.
  expect(blocks[0]?.samplePosition).toBe(0)
  const places = blocks.flatMap(({ samplePosition, channels: [samples = new Float32Array()] }) =>
    peaksOf(samples).map((place) => place + samplePosition),
  )
  expect(places).toEqual([5000])
})

test('offline gives the samples of live playback, then stops when nothing is left to hear', () => {
  const tracks = [{ audioRegions: [audioRegion({ dataEnd: 2, length: 4, fadeInBeats: 1 })] }]
  // The audio has another rate than the engine, so the comparison covers the conversion as well.
  const open = () => new EngineRun().audio(1, sine(440, 2 * 44100, 0.5, 44100), 44100).open(tracks)
  const live = open().play(40000)
  const offline = open()
  offline.ask({ type: 'RenderStart', runtime: 1, start: 0, end: 40000 / sampleRate, blockFrames: 16384 })
  const blocks: Float32Array[] = []
  for (let done = false; !done; ) {
    offline.ask({ type: 'RenderNext', runtime: 1 })
    const answer = offline.events.at(-1)
    if (answer?.type !== 'CommandResult' || !answer.block) throw new Error('No block')
    // The answer that says done is not collected; it only ends the loop.
    done = answer.block.done
    if (!done) blocks.push(answer.block.channels[0] as Float32Array)
  }
  // The range of 40000 frames gives two full blocks and the remaining 7232. After it comes one
  // block for what may still ring.
  expect(blocks.map((block) => block.length)).toEqual([16384, 16384, 7232, 16384])
  const [left] = live
  const rendered = Float32Array.of(...blocks.flatMap((block) => [...block]))
  expect(rendered.subarray(0, 40000)).toEqual(left)
  // The region itself would go on to frame 96000, so the sound is cut at the end of the range and
  // has 300 frames to fade out.
  expect(Math.max(...rendered.subarray(40000 + 300))).toBe(0)
})
