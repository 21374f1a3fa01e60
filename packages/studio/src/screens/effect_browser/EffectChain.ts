import type { FxDefinition } from '@quavella/acp/fx_registry/FxDefinition'
import { toFxInfo } from '@quavella/acp/fx_registry/FxStateUtil'
import {
  AddChannelFx2,
  RemoveChannelFx,
  SetParam,
} from '@quavella/acp/project_management/commands/channelCommands'
import type { BaseStore } from '@quavella/freedux/Store'
import { FxParamPath } from '@quavella/qparam/ParamPath'
import { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { t } from '../../i18n/strings.ts'
import { ThrottledTrailing } from '../../ui/throttle/ThrottledTrailing.ts'
import type { ShownEffect } from './offeredEffects.ts'

/** Milliseconds between two values that reach the sound while a wheel turns. */
const turnInterval = 50

/** Edits the effects of one track. */
export class EffectChain {
  private readonly store: BaseStore
  private readonly trackId: string
  private readonly channelId: TrackChannelId
  private readonly turns = new ThrottledTrailing<SetParam>(
    turnInterval,
    (change) => void this.store.perform(change),
  )

  constructor(store: BaseStore, trackId: string) {
    this.store = store
    this.trackId = trackId
    this.channelId = new TrackChannelId(trackId)
  }

  async add(definition: FxDefinition, id: string): Promise<void> {
    const undoName = t.audioProducer.addEffect({ name: definition.name })
    await this.store.perform(appendEffect(this.trackId, definition, id), 'persist', undoName)
  }

  async remove({ entry, definition: { name } }: ShownEffect): Promise<void> {
    const command = new RemoveChannelFx({ channelId: this.channelId, fxId: entry.id })
    await this.store.perform(command, 'persist', t.audioProducer.removedEffect({ name }))
  }

  /** Is heard at once, and becomes part of the song when the finger has left the control. */
  setParam(
    { entry, definition: { name } }: ShownEffect,
    param: string,
    value: number,
    isFinal: boolean,
  ): void {
    const { channelId, trackId, turns } = this
    const change = new SetParam({ channelId, trackId, path: new FxParamPath(entry.id, param), value })
    if (!isFinal) {
      turns.update(change)
      return
    }
    turns.dispose()
    void this.store.perform(change, 'persist', t.audioProducer.adjustEffect({ name }))
  }

  /** What a finger was about to set is no longer heard. */
  dispose(): void {
    this.turns.dispose()
  }
}

/** The new entry is the last one that the sound goes through. */
export const appendEffect = (trackId: string, definition: FxDefinition, id: string): AddChannelFx2 =>
  new AddChannelFx2({
    channelId: new TrackChannelId(trackId),
    fxInfo: toFxInfo(definition, id),
    index: undefined,
  })
