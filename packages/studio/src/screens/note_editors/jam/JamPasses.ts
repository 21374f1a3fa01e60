import type { CycleState } from '@quavella/acp/audio/state/CycleState'
import type { TransportState } from '@quavella/acp/audio/state/TransportState'
import type { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import type { ITempo } from '@quavella/qtime/ITempo'
import type { Pass } from './jam_commands.ts'
import { placeNote } from './placeNote.ts'

/** Fingers that come down within so many milliseconds mean to do so at once. */
const chordSpread = 50

interface Strike {
  readonly startBeat: number
  /** Milliseconds since the epoch. */
  readonly startTime: number
  readonly fromDrag: boolean
}

/** The ids of the notes that were played in one pass. */
type PassNotes = Set<number>

/** A note that still sounds, with those of its pass, and those that were struck a little early for the next one. */
export interface StruckNote extends Strike {
  readonly pass: PassNotes
  readonly nextPass: PassNotes
}

/**
 * Where the notes lie that are played while the song runs, and which of the earlier ones they replace. A pass begins
 * with playing, and with the cycle.
 */
export class JamPasses {
  private transport: TransportState | undefined
  private startBeat: number | undefined
  private pass: PassNotes = new Set()
  private nextPass: PassNotes = new Set()
  /** The first note of the last chord that was struck. */
  private chord: StruckNote | undefined

  follow(transport: TransportState, tempo: ITempo): void {
    const before = this.transport
    this.transport = transport
    if (before && (transport.playing !== before.playing || isBack(transport, before))) {
      this.begin(tempo.positionToBeat(transport.lastKnownPosition))
    }
  }

  /** Without a beat, each note replaces only what sounded at its own time. */
  begin(startBeat?: number): void {
    this.startBeat = startBeat
    this.pass = this.nextPass
    this.nextPass = new Set()
  }

  strike(struck: Strike): StruckNote {
    const note = { ...struck, pass: this.pass, nextPass: this.nextPass }
    if (struck.fromDrag) return note
    const { startBeat, pass, nextPass } = this.chordOf(note)
    return { ...note, startBeat, pass, nextPass }
  }

  /** All notes of a chord begin with its first one: each for itself could go to another sixteenth, or pass. */
  private chordOf(note: StruckNote): StruckNote {
    if (!this.chord || Math.abs(note.startTime - this.chord.startTime) > chordSpread) this.chord = note
    return this.chord
  }

  /** The note as it lies in the song, now that it has ended after so many beats, and what it leaves in place. */
  place(pitch: Pitch, struck: StruckNote, length: number, cycle: CycleState): readonly [Note, Pass] {
    const { isEarly, crossesCycleEnd, ...place } = placeNote({ ...struck, length }, cycle)
    const note = new Note({ ...place, pitch, velocity: 1 })
    const own = isEarly ? struck.nextPass : this.pass
    // What was played above a note that is held into the next pass stays with it.
    const noteIds = new Set([...(isEarly ? [] : struck.pass), ...own])
    own.add(note.id)
    return [note, { startBeat: isEarly || crossesCycleEnd ? note.beat : this.startBeat, noteIds }]
  }
}

/** In seconds, how far the sound may fall behind the clock before that counts as a jump. */
const slack = 0.15

/** A short cycle may come round to the very position that was told last. Until it sounds, the song stands still. */
function isBack(now: TransportState, before: TransportState): boolean {
  const isMoving = before.playing && !before.buffering
  const elapsed = isMoving ? (now.positionTimestamp - before.positionTimestamp) / 1000 : 0
  return now.lastKnownPosition < before.lastKnownPosition + elapsed - slack
}
