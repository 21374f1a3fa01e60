/*
 * Checks how note, audio and transcript content behaves as values that are replaced rather than
 * changed. Where an operation has no effect, `toBe` demands the very same object back; where it
 * has one, the tests look for a new id or for content that is dirty again. Small helpers reduce
 * notes to beat and length, and words to start and end, so that the expectations show only timing.
 */
import { Chord } from '@quavella/qpitch/Chord'
import { Pitch } from '@quavella/qpitch/Pitch'
import { describe, expect, test } from 'vitest'
import { TrackType } from '../TrackType.ts'
import { Ancestor } from './Ancestor.ts'
import { BufferAudioBlob } from './AudioBlob.ts'
import { AudioData } from './AudioData.ts'
import { renewContent } from './LoadableResource.ts'
import { Note } from './Note.ts'
import { NoteBlob } from './NoteBlob.ts'
import { NoteData } from './NoteData.ts'
import { Transcript, TranscriptBlob, WordInfo } from './Transcript.ts'

const note = (beat: number, length = 0.25) => new Note({ beat, pitch: Pitch.C4, velocity: 0.8, length })
const beats = (notes: readonly Note[]) => notes.map(({ beat, length }) => [beat, length])

describe('notes', () => {
  test('have a text of their own', () => {
    // The length of 0 is raised to 1/64, which six decimals hold exactly as 0.015625.
    expect([note(1.5).toJson(), note(2, 0).toJson()]).toEqual([
      '1.5,C4,0.800,0.250000',
      '2.0,C4,0.800,0.015625',
    ])
    // The optional fifth field is the id; without it the note would take the next free one.
    expect(Note.fromJson('1.5,Db2,0.800,0.25,7')).toMatchObject({ id: 7, pitch: Pitch.Db2, beat: 1.5 })
    expect(() => Note.fromJson('1.5,C4,0.8')).toThrow('Old app version, please reload')
  })

  test('are cut to a window, or copied from it whole', () => {
    const data = NoteData.create('n', undefined, [note(1, 2), note(1.5, 0.5), note(2), note(4)])
    // The note from 1 to 3 is cut to 2 to 3, giving [0, 1]. The one ending at 2 and the one
    // starting at 4 only touch the window and drop out. copyNotes goes by the start alone, so it
    // keeps just the note at 2.
    expect(beats(data.clipNotes(2, 4))).toEqual([[0, 1], [0, 0.25]]) // biome-ignore format: pairs
    expect(beats(data.copyNotes(2, 4))).toEqual([[0, 0.25]])
  })

  test('every edit makes new content; none without a change', () => {
    const [first, second] = [note(1), note(0)]
    const stored = new NoteData({
      id: 'n',
      serverId: 's',
      blob: NoteBlob.of([first]),
      ancestor: new Ancestor({ loopId: 'l', chord: Chord.parse('Am'), shouldNotStretch: false }),
    })
    const added = stored.addAll([second])
    expect([added.isDirty, added.ancestor]).toEqual([true, undefined])
    expect(added.id).not.toBe('n')
    expect(added.notes).toEqual([second, first])
    expect(added.removeNotes(new Set([first.id])).notes).toEqual([second])
    // The note already has length 0.25, so the changed copy equals it and no new content is made.
    expect(stored.modifyNotes(new Set([first.id]), { length: 0.25 })).toBe(stored)
    expect(stored.transpose(2).ancestor?.chord?.toString()).toBe('Bm')
    // No pitch lies 200 semitones up, so the note keeps its own, though transpose still returns
    // new content.
    expect(stored.transpose(200).notes).toEqual([first])
  })

  test('at their limits stay as they are', () => {
    const lowest = new Note({ beat: 0, pitch: Pitch.BSM2, velocity: 1, length: 0 })
    const data = NoteData.create('n', 's', [lowest])
    const ids = new Set([lowest.id])
    // An octave below the lowest pitch fails and is ignored; a length of 0 is raised to the 1/64
    // that the note already has.
    expect(data.modifyNotes(ids, { deltaPitch: -12 })).toBe(data)
    expect(data.modifyNotes(ids, { length: 0 })).toBe(data)
  })

  test('that are not loaded are never replaced', () => {
    const coming = NoteData.unloaded('n', 's')
    expect(coming.transpose(2)).toBe(coming)
    expect(coming.modifyNotes(new Set([1]), { deltaPitch: 1 })).toBe(coming)
    expect([coming.isDirty, coming.isEmpty, coming.startBeat, coming.toJson()]).toEqual([
      false,
      true,
      undefined,
      { data: null },
    ])
  })

  test.each([
    [1, TrackType.drums, 'C3', 'C2'],
    [1, TrackType.drums, 'C#4', 'Db1'],
    [1, TrackType.keyboard, 'C3', 'C2'],
    [2, TrackType.keyboard, 'C3', 'C2'],
    [2, TrackType.drums, 'C3', 'C3'],
    [3, TrackType.keyboard, 'C3', 'C3'],
  ])('of version %i on $1.name tracks move from %3$s to %4$s', (v, type, from, to) => {
    // On drums of version 1, C#4 is first looked up as its flat twin Db4, which moves to Db1.
    // Other tracks go down 12 semitones up to version 2, while drums of version 2 only get the new
    // number.
    const stored = NoteBlob.fromJson({ v, data: [`0,${from},1,1`] })
    const { notes, v: version } = stored.shiftForTrackType(type)
    expect([notes[0]?.pitch, version]).toEqual([Pitch.getByName(to), 3])
  })
})

describe('audio', () => {
  const mono = new BufferAudioBlob([new Float32Array(100).fill(0.5)], 48000)

  test('joins in order on as many channels as any has', () => {
    const joined = BufferAudioBlob.join([mono, BufferAudioBlob.create(50, 2, 44100)])
    // 100 and 50 frames make 150, times two channels 300; the rate is that of the first blob.
    expect(joined).toMatchObject({ frames: 150, sampleRate: 48000, numberOfChannels: 2, memorySize: 300 })
    expect(joined.channels.map((samples) => [samples[99], samples[100]])).toEqual([[0.5, 0], [0.5, 0]]) // biome-ignore format: pairs
    expect(BufferAudioBlob.join([])).toMatchObject({ numberOfChannels: 0, sampleRate: 44100 })
  })

  test('is compared by identity and derived under new ids', () => {
    const data = new AudioData({ id: 'a', serverId: 's', blob: mono })
    expect(data.equals(new AudioData({ id: 'a', serverId: 's', blob: mono }))).toBe(true)
    // Mixing up and down again ends in another blob object, which is enough to make the data
    // unequal.
    expect(data.equals(data.copy({ blob: mono.upmix(1).upmix(2).upmix(1) }))).toBe(false)
    expect(data.derive(mono).isDirty).toBe(true)
    expect(AudioData.unloaded('a')).toMatchObject({ isLoaded: false, isLoading: true, duration: 0 })
  })
})

test('news of content never takes away what is loaded', () => {
  const [coming, blob] = [AudioData.unloaded('a'), BufferAudioBlob.create(1, 1, 1000)]
  const [loaded, uploaded] = [coming.copy({ blob }), coming.setServerId('s')]
  // The news brings the service name but no samples, so the loaded blob is carried over into it.
  expect(renewContent(loaded, uploaded)).toMatchObject({ serverId: 's', blob })
  expect(renewContent(uploaded, loaded)).toBe(loaded)
})

describe('transcripts', () => {
  const word = (start: number, end: number) => new WordInfo({ word: 'oh', start, end })
  // The words are given out of order on purpose: the blob sorts them, so the one at 1 comes first.
  const transcript = new Transcript({
    id: 't',
    serverId: 's',
    transcriptBlob: TranscriptBlob.of([word(3, 4), word(1, 2)]),
  })
  const spans = ({ transcriptBlob }: Transcript) =>
    transcriptBlob instanceof TranscriptBlob && transcriptBlob.words.map(({ start, end }) => [start, end])

  // For the word from 1 to 2, a cut at 1.8 leaves 0.8 before it, so the front stays. At 1.5 the
  // share is exactly 0.5, not more, so the later half stays.
  test.each([
    [1.8, [1, 1.8]],
    [1.2, [1.2, 2]],
    [1.5, [1.5, 2]],
  ])('no word spans a boundary at %d', (time, first) => {
    const cut = transcript.forceBoundaryAt('new', time)
    expect(spans(cut)).toEqual([first, [3, 4]])
    expect([cut.id, cut.isDirty]).toEqual(['new', true])
  })

  // At 0.5 and 1 no word starts earlier; at 2.5 and 3 the last one that does has already ended at
  // 2.
  test.each([0.5, 1, 2.5, 3])('a boundary at %d, where no word is cut, changes nothing', (time) => {
    expect(transcript.forceBoundaryAt('new', time)).toBe(transcript)
  })

  test('have a stored form and can be stretched', () => {
    const json = transcript.toJson()
    expect(json).toEqual({
      v: 1,
      words: [
        { w: 'oh ', s: '1.000', e: '2.000' },
        { w: 'oh ', s: '3.000', e: '4.000' },
      ],
    })
    expect(TranscriptBlob.fromJson(json).equals(transcript.transcriptBlob)).toBe(true)
    expect(() => TranscriptBlob.fromJson({ v: 2 })).toThrow('Bad transcript version, please reload - 2')
    // Times are divided by the ratio, so 2 turns the word from 3 to 4 into 1.5 to 2.
    expect(spans(transcript.timeStretch('new', 2))).toEqual([[0.5, 1], [1.5, 2]]) // biome-ignore format: pairs
  })
})

test('an ancestor keeps its members in the stored form', () => {
  const json = { loop_id: 'l', chord: null, shouldNotStretch: false }
  // Comparing strings also checks the order of the keys, and that a missing chord is written as
  // null instead of being left out.
  expect(JSON.stringify(Ancestor.fromJson({ loop_id: 'l' }).toJson())).toBe(JSON.stringify(json))
  expect(() => Ancestor.fromJson({ loop_id: 'l', chord: 'C/H' })).toThrow()
})
