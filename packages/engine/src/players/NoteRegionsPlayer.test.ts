import type { FlatNoteRegion } from '@quavella/korvane_flat/FlatProject'
import { describe, expect, test } from 'vitest'
import type { Instrument } from '../instruments/Instrument.ts'
import { noteRegion } from '../testing/EngineRun.ts'
import { Timeline } from '../time/Timeline.ts'
import { NoteRegionsPlayer } from './NoteRegionsPlayer.ts'

/** Writes down what it is asked, with the frame at which it would be heard. */
class Score implements Instrument {
  readonly events: string[] = []
  readonly silent = false
  private readonly pitches = new Map<number, number>()
  private frame = 0
  private readonly waiting: string[] = []

  setParam(): void {}
  startNote(id: number, pitch: number, velocity: number): void {
    this.pitches.set(id, pitch)
    this.waiting.push(`+${pitch}${velocity < 1 ? ` at ${velocity}` : ''}`)
  }
  stopNote(id: number): void {
    this.waiting.push(`-${this.pitches.get(id)}`)
  }
  stopAll(): void {}
  reset(): void {}
  render(_left: Float32Array, _right: Float32Array, from: number, to: number): void {
    for (const event of this.waiting.splice(0)) this.events.push(`${this.frame} ${event}`)
    this.frame += to - from
  }
  heard(): string[] {
    return this.events.splice(0)
  }
}

/** One beat is 1000 frames. */
const timeline = new Timeline(2000, 120, 0)
const silence = new Float32Array(128)

class Playing {
  readonly score = new Score()
  readonly player = new NoteRegionsPlayer()
  private position: number | undefined

  put(
    region: Partial<FlatNoteRegion>,
    ...notes: [beat: number, length: number, pitch: number, velocity?: number][]
  ): void {
    const flat = Float64Array.from(
      notes.flatMap(([beat, length, pitch, velocity = 1]) => [beat, length, pitch, velocity]),
    )
    const put = [noteRegion({ ...region, notes: flat })]
    this.player.change({ put, removed: [] }, timeline, this.position, this.score)
  }

  from(beat: number): this {
    this.position = beat * 1000
    this.player.join(this.position, this.score)
    return this
  }

  play(beats: number): string[] {
    const end = (this.position ?? 0) + beats * 1000
    for (let at = this.position ?? 0; at < end; at += 128)
      this.player.play(this.score, at, Math.min(128, end - at), silence, silence)
    this.position = end
    return this.score.heard()
  }
}

describe('notes', () => {
  test('start and end at their frames, ends first', () => {
    const playing = new Playing()
    playing.put({ startBeat: 1 }, [1, 1, 62, 0.5], [0, 1, 60], [2, 0.0155, 62])
    expect(playing.from(0).play(5)).toEqual([
      '1000 +60',
      '2000 -60',
      '2000 +62 at 0.5',
      '3000 -62',
      '3000 +62',
      '3016 -62',
    ])
  })

  test('repeat with their window until the region ends, which cuts the last one', () => {
    const playing = new Playing()
    playing.put({ length: 2.5, windowLength: 1 }, [0, 0.5, 60], [0.25, 0.75, 64])
    expect(playing.from(0).play(4)).toEqual([
      '0 +60',
      '250 +64',
      '500 -60',
      '1000 -64',
      '1000 +60',
      '1250 +64',
      '1500 -60',
      '2000 -64',
      '2000 +60',
      '2250 +64',
      '2500 -64',
      '2500 -60',
    ])
  })

  test('are found far inside an endless region', () => {
    const playing = new Playing()
    playing.put({ length: 2 ** 53, windowLength: 4 }, [3, 0.5, 60])
    expect(playing.from(4_000_001).play(4)).toEqual(['2000 +60', '2500 -60'])
  })

  test('hold nothing up in a region that begins too far away for its passes to be counted', () => {
    const playing = new Playing()
    playing.put({ startBeat: -(2 ** 52), length: 2 ** 52 + 8, windowLength: 1 / 64 }, [0, 1, 60])
    expect(playing.from(0).play(4)).toEqual([])
  })

  test('sound on through a jump into themselves, else end; those under way start late', () => {
    const playing = new Playing()
    playing.put({ length: 8, windowLength: 8 }, [0, 8, 48], [1, 0.5, 60], [3, 1, 64])
    expect(playing.from(0.5).play(0.75)).toEqual(['0 +48', '500 +60'])
    expect(playing.from(3).play(0.25)).toEqual(['750 -60', '750 +64'])
    expect(playing.from(3.5).play(1)).toEqual(['1500 -64'])
  })

  test('are left alone by edits of others', () => {
    const playing = new Playing()
    playing.put({}, [0, 2, 60], [0, 2, 64])
    expect(playing.from(0).play(1)).toEqual(['0 +60', '0 +64'])
    playing.put({}, [0, 3, 60], [1.5, 1, 67])
    expect(playing.play(3)).toEqual(['1000 -64', '1500 +67', '2500 -67', '3000 -60'])
    playing.put({ muted: true }, [0, 3, 60])
    expect(playing.from(0).play(2)).toEqual([])
  })
})
