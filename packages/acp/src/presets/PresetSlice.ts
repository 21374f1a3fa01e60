import { type Command, program, ValueCommand } from '@quavella/freedux/Command'
import { GetRootState } from '@quavella/freedux/meta_commands'
import { type Controller, Slice } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import type { Preset } from '@quavella/qproject/presets/Preset'
import { collect } from '@quavella/qutils/iterables'
import { mapCalmly } from '@quavella/qutils/mapCalmly'
import type { PresetApi } from '@quavella/qv_api_client/catalogues/PresetApi'
import type { CatalogueView } from '@quavella/qv_api_client/contract/catalogue'
import { CatalogueService } from '../catalogues/CatalogueService.ts'
import {
  AddToView,
  catalogueInterpreter,
  PrivateViewsInvariant,
  visitorOf,
} from '../catalogues/catalogueState.ts'

import { AddViewInstruments } from '../instruments/InstrumentsSlice.ts'
import { toPreset, toPreset1 } from './PresetConverter.ts'
import { PresetsState } from './PresetsState.ts'

class AddViewPresets extends AddToView<Preset> {}

/** Takes a preset out of every view. */
class RemovePreset extends ValueCommand<string> {}

/** The presets of the catalogue and the user's own. */
export class PresetSlice extends Slice {
  override readonly subStates = [PresetsState.empty]
  override readonly interpreters = [
    catalogueInterpreter(PresetsState, AddViewPresets).on(RemovePreset, ({ value: id }, run) =>
      run.modifySlice((state) => state.copy({ views: state.views.remove(id) })),
    ),
  ]
  override readonly invariants = [new PrivateViewsInvariant(PresetsState)]
  override readonly services
  override readonly controllers

  constructor(api: PresetApi) {
    super()
    this.services = [new PresetsService(api)]
    this.controllers = [new PresetsController(api)]
  }
}

class PresetsService extends CatalogueService {
  private readonly api: PresetApi

  constructor(api: PresetApi) {
    super('presets')
    this.api = api
  }

  /** With the instruments that they play. */
  protected async download(view: CatalogueView, signal: AbortSignal): Promise<Command<unknown>> {
    const { presets, instruments } = await this.api.getPresetsAndInstruments1(view, signal)
    const converted = await mapCalmly(presets, (preset) => toPreset(preset.withoutSoloMute()))
    const valid = collect(converted, (preset) => preset)
    return new AddViewPresets(view, valid).andThen(new AddViewInstruments(view, instruments))
  }
}

/**
 * Keeps the user's own presets on the service.
 * @public For screens in which users keep a sound under a name.
 */
export class PresetsController implements Controller {
  private readonly api: PresetApi
  private store!: BaseStore

  constructor(api: PresetApi) {
    this.api = api
  }

  async init(store: BaseStore): Promise<void> {
    this.store = store
  }

  async dispose(): Promise<void> {}

  /** In place of an earlier one with its id. One to be published is pending at first. */
  async save(preset: Preset): Promise<void> {
    const { userId } = visitorOf(this.store.rootStateStream.value)
    const saved = toPreset(await this.api.save1(toPreset1(preset)))
    if (!saved) throw new TypeError('Saved preset is missing id or displayName')
    await this.store.perform(
      program(function* () {
        // Somebody else may have signed in since.
        if (visitorOf(yield* new GetRootState()).userId !== userId) return
        yield* new RemovePreset(saved.id)
        yield* new AddViewPresets('user', [saved])
      }),
    )
  }

  async delete(id: string): Promise<void> {
    await this.api.delete1(id)
    await this.store.perform(new RemovePreset(id))
  }
}
