/*
 * Plays a song and measures what is heard when the instrument of a playing track is replaced.
 * Pitch tells the instruments apart: the first sounds at 440 Hz, the one that follows at 880 Hz.
 * songWith builds the project for each step, EngineStudio renders it, and small helpers measure
 * level, gaps and jumps in the samples. One test lets the recordings arrive late, the other uses
 * data that has failed to load.
 */
import { KeyMap } from '@quavella/qkeymap/KeyMap'
import { BufferAudioBlob, NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { Note } from '@quavella/qproject/content/Note'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Engine } from '@quavella/qproject/instruments/Engine'
import { SampledInstrumentProfile } from '@quavella/qproject/instruments/InstrumentProfile'
import { KeyMapInstrumentData } from '@quavella/qproject/instruments/KeyMapInstrumentData'
import { NonLoadedKeyMap } from '@quavella/qproject/instruments/KeyMapResource'
import { SoftwareInstrumentState } from '@quavella/qproject/instruments/SoftwareInstrumentState'
import { Project } from '@quavella/qproject/project/Project'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { expect, test } from 'vitest'
import { EngineStudio, sampleRate } from '../testing/EngineStudio.ts'

const engine = Engine.sampler1
const file = 'tone.ogg'
/** One recording for all keys. */
const keyMap = KeyMap.fromJson(
  {
    version: 'qv1',
    samples: [{ name: 'tone', file, root: 'C4' }],
    zones: [{ key: 'C0-C8', sample: 'tone' }],
  },
  'l',
)
const withoutSamples = KeyMapInstrumentData.withoutSamples(engine, keyMap)

const toneOf = (hertz: number) =>
  new BufferAudioBlob(
    [
      Float32Array.from(
        { length: 8 * sampleRate },
        (_, i) => 0.3 * Math.sin((2 * Math.PI * hertz * i) / sampleRate),
      ),
    ],
    sampleRate,
  )
const loaded = (hertz: number) => withoutSamples.updateSampleAudioBlob(file, toneOf(hertz))

/**
 * Sixteen beats last eight seconds at 120 beats a minute, as long as the recording, while the
 * tests render at most one and a half seconds.
 */
const eightSeconds = NoteRegion.empty().copy({
  length: 16,
  dataEndBeat: 16,
  noteData: NoteData.create('notes', undefined, [Note.fromJson('0,C4,1,16')]),
})

/** One long note on a track with this instrument. */
function songWith(instrumentId: string, instrumentData?: KeyMapInstrumentData): Project {
  const softwareInstrumentState = new SoftwareInstrumentState({
    profile: new SampledInstrumentProfile({ engine, patchUrl: 'url', instrumentId }),
    paramStates: SortedMap.empty,
    instrumentData,
  })
  // Project and track keep their ids in every song, so going from one song to another is an edit
  // of the instrument and not a new track.
  const track = new Track({ id: 'keys', type: TrackType.keyboard, softwareInstrumentState })
  return Project.empty.copy({ id: 'project' }).modifyTrack(track.addRegion(eightSeconds))
}

const levelAt = (hertz: number, samples: Float32Array) => {
  // Measuring against both a cosine and a sine makes the phase irrelevant. A quarter of a second
  // holds 110 whole waves of 440 Hz and 220 of 880 Hz, so neither tone shows up in the level of
  // the other.
  const [x, y] = [Math.cos, Math.sin].map((wave) =>
    samples.reduce((sum, sample, i) => sum + sample * wave((2 * Math.PI * hertz * i) / sampleRate), 0),
  ) as [number, number]
  return (2 * Math.hypot(x, y)) / samples.length
}

/** The level of the quietest hundredth of a second. */
const quietest = (samples: Float32Array) => {
  // This holds more than four waves of 440 Hz, so the peak of each part is close to that of the
  // tone unless there is a gap.
  const length = sampleRate / 100
  const parts = Array.from({ length: samples.length / length }, (_, i) =>
    samples.subarray(i * length, (i + 1) * length),
  )
  return Math.min(...parts.map((part) => Math.max(...part.map(Math.abs))))
}

/**
 * The first sample has none before it and is compared with itself, which gives a step of 0.
 */
const largestStep = (samples: Float32Array) =>
  samples.reduce((largest, sample, i) => Math.max(largest, Math.abs(sample - (samples[i - 1] ?? sample))), 0)

test('a track keeps its sound until the recordings of the next one are here, and then changes without a gap', async () => {
  const studio = await EngineStudio.open(songWith('piano', loaded(440)))
  await studio.api.play()
  await studio.run(sampleRate / 2)
  // Takes away what opening and playing have sent, so that the check after the loop sees only the
  // edits.
  studio.takeCommands()
  // At first even the key map is missing, then only its recording. The old tone has to go on
  // through both.
  for (const data of [undefined, withoutSamples]) {
    await studio.edit(songWith('organ', data))
    expect(levelAt(440, await studio.run(sampleRate / 4))).toBeCloseTo(0.21, 2)
  }
  expect(studio.takeCommands()).toEqual([])

  await studio.edit(songWith('organ', loaded(880)))
  const change = await studio.run(sampleRate / 4)
  expect(quietest(change)).toBeGreaterThan(0.15)
  expect(largestStep(change)).toBeLessThan(0.05)
  const after = await studio.run(sampleRate / 4)
  expect([levelAt(440, after), levelAt(880, after)]).toEqual([expect.closeTo(0, 2), expect.closeTo(0.21, 2)])
})

test.each([
  ['a key map', withoutSamples.copy({ keymap: new NonLoadedKeyMap({ size: 'l', failed: true }) })],
  [
    'a recording',
    withoutSamples.updateSampleAudioBlob(file, NonLoadedAudioBlob.unknown.copy({ failedLoading: true })),
  ],
])('nobody waits for %s that cannot be had', async (_, data) => {
  const studio = await EngineStudio.open(songWith('piano', loaded(440)))
  await studio.api.play()
  await studio.edit(songWith('organ', data))
  // Leaves a quarter of a second for the change itself, so that only the sound after it is
  // measured.
  await studio.run(sampleRate / 4)
  expect(levelAt(440, await studio.run(sampleRate / 4))).toBeCloseTo(0, 3)
})
