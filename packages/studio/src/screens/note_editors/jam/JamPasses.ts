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

/** A note that still sounds, with those that were played in its pass. */
export interface StruckNote extends Strike {
  readonly passNoteIds: Set<number>
}

/**
 * Where the notes lie that are played while the song runs, and which of the earlier ones they replace. A pass begins
 * with playing, and with the cycle.
 */
export class JamPasses {
  private transport: TransportState | undefined
  private startBeat: number | undefined
  private noteIds = new Set<number>()
  /** The first note of the last chord that was struck. */
  private chord: Strike | undefined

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
    this.noteIds = new Set()
  }

  strike(struck: Strike): StruckNote {
    const { startBeat } = struck.fromDrag ? struck : this.chordOf(struck)
    return { ...struck, startBeat, passNoteIds: this.noteIds }
  }

  /** All notes of a chord begin with its first one: each for itself could go to another sixteenth. */
  private chordOf(struck: Strike): Strike {
    if (!this.chord || Math.abs(struck.startTime - this.chord.startTime) > chordSpread) this.chord = struck
    return this.chord
  }

  /** The note as it lies in the song, now that it has ended after so many beats, and what it leaves in place. */
  place(pitch: Pitch, struck: StruckNote, length: number, cycle: CycleState): readonly [Note, Pass] {
    const { crossesCycleEnd, ...place } = placeNote({ ...struck, length }, cycle)
    const note = new Note({ ...place, pitch, velocity: 1 })
    // What was played above a note that is held into the next pass stays with it.
    const noteIds = new Set([...struck.passNoteIds, ...this.noteIds])
    this.noteIds.add(note.id)
    return [note, { startBeat: crossesCycleEnd ? note.beat : this.startBeat, noteIds }]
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
