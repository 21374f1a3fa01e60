import { carrying } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { SubState } from '@quavella/freedux/SubState'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import { data, valueData } from '@quavella/qutils/data'
import { SortedMap } from '@quavella/qutils/SortedMap'

/** A track's sound as rendered audio. */
export class FreezeState extends valueData<{
  /** Of the track as it was rendered. */
  freezeChecksum?: string | undefined
  data?: AudioData | undefined
  /** Second of the project at which the audio starts. */
  startPosition?: number | undefined
}>() {
  /** Of every track that is not frozen. */
  static readonly empty = new FreezeState({})

  /** The track plays the rendered audio; the other fields are there then. */
  get isFrozen(): boolean {
    return this.freezeChecksum !== undefined && this.data !== undefined && this.startPosition !== undefined
  }
}

export class TrackFreezeState extends data<{
  /** By track id. */
  tracks: SortedMap<FreezeState>
}>(SubState) {
  static readonly empty = new TrackFreezeState({ tracks: SortedMap.empty })

  getFreezeStateForTrack(trackId: string): FreezeState {
    return this.tracks.get(trackId) ?? FreezeState.empty
  }

  /** The same state when it holds this value already. */
  setFreezeState(trackId: string, freezeState: FreezeState): TrackFreezeState {
    if (this.getFreezeStateForTrack(trackId) === freezeState) return this
    return this.copy({ tracks: this.tracks.set(trackId, freezeState) })
  }

  get hasFrozenTracks(): boolean {
    return this.tracks.values.some(({ isFrozen }) => isFrozen)
  }
}

/** Lets the track play from rendered audio until an edit changes its sound. */
export class MaterializeTrackFreeze extends carrying<{ trackId: string; freezeState: FreezeState }>() {}

export const trackFreezeInterpreter = new Interpreter(RootState.lens(TrackFreezeState)).on(
  MaterializeTrackFreeze,
  ({ trackId, freezeState }, run) => run.modifySlice((state) => state.setFreezeState(trackId, freezeState)),
)
