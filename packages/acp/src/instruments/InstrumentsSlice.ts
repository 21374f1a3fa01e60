/*
 * Keeps the sampled instruments by catalogue view and tells whether one is published. An
 * AddViewInstruments command reaches InstrumentsState through the catalogue interpreter, and
 * PrivateViewsInvariant is set on the same state.
 */
import { Slice } from '@quavella/freedux/Slice'
import { SubState } from '@quavella/freedux/SubState'
import { data } from '@quavella/qutils/data'
import type { SampledInstrument1 } from '@quavella/qv_api_client/catalogues/PresetsAndInstruments1'
import { AddToView, catalogueInterpreter, PrivateViewsInvariant } from '../catalogues/catalogueState.ts'
import { Views } from '../catalogues/Views.ts'

/** The sampled instruments that the presets of the catalogue play. */
export class InstrumentsState extends data<{ views: Views<SampledInstrument1> }>(SubState) {
  static readonly empty = new InstrumentsState({ views: Views.empty })

  /** What the catalogue doesn't know counts as published. */
  isPublished(instrumentId: string): boolean {
    const instrument = this.views.entries.get(instrumentId)
    // The answer can turn from true to false once a view brings an instrument with another status.
    return !instrument || instrument.statusString === 'published'
  }
}

/**
 * A class of its own, because the interpreter below is registered by command class.
 */
export class AddViewInstruments extends AddToView<SampledInstrument1> {}

export class InstrumentsSlice extends Slice {
  override readonly subStates = [InstrumentsState.empty]
  override readonly interpreters = [catalogueInterpreter(InstrumentsState, AddViewInstruments)]
  override readonly invariants = [new PrivateViewsInvariant(InstrumentsState)]
}
