import type { FxDefinition } from '@quavella/acp/fx_registry/FxDefinition'
import type { BaseStore } from '@quavella/freedux/Store'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { BehaviorSubject } from 'rxjs'
import { EffectChain } from './EffectChain.ts'
import { EffectPreview } from './EffectPreview.ts'
import { EffectStrip } from './EffectStrip.ts'
import type { ShownEffect } from './offeredEffects.ts'

/** Leads through the effects of one track: those that it has, and those that one can add. */
export class EffectBrowserSession {
  /** The effect that is being edited. Without one, the library shows. */
  readonly selectedId = new BehaviorSubject<string | undefined>(undefined)
  readonly chain: EffectChain
  readonly preview: EffectPreview
  readonly strip = new EffectStrip()

  constructor(store: BaseStore, trackId: string) {
    this.chain = new EffectChain(store, trackId)
    this.preview = new EffectPreview(store, trackId)
  }

  /** For when the page is there. Answers how to stop. */
  connect(): () => void {
    const stops = [this.strip.connect(), () => this.chain.dispose(), this.preview.connect()]
    return () => {
      for (const stop of stops) stop()
    }
  }

  readonly select = (id: string): void => {
    void this.preview.hear(undefined)
    this.show(id)
    this.strip.centerSelected()
  }

  /** Back to the library. */
  readonly deselect = (): void => this.show(undefined)

  /** The library takes the whole page. */
  readonly browse = (): void => {
    this.selectedId.next(undefined)
    void this.strip.close()
  }

  async add(definition: FxDefinition): Promise<void> {
    const id = createUuid()
    this.preview.giveWay()
    await this.strip.append(id, () => this.chain.add(definition, id))
  }

  async remove(effect: ShownEffect): Promise<void> {
    await this.strip.drop(effect.entry.id, async () => {
      await this.chain.remove(effect)
      this.deselect()
    })
  }

  private show(id: string | undefined): void {
    this.strip.open()
    this.selectedId.next(id)
  }
}
