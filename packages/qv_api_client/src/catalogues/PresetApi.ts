import { Origins } from '@quavella/qapirequest/Origins'
import { object } from '@quavella/qutils/codecs'
import * as wire from '../contract/catalogue.ts'
import { CatalogueApi } from './CatalogueApi.ts'
import { Preset1 } from './Preset1.ts'
import type { SampledInstrument1 } from './PresetsAndInstruments1.ts'

export interface PresetsAndInstruments1 {
  readonly presets: readonly Preset1[]
  readonly instruments: readonly SampledInstrument1[]
}

export class PresetApi extends CatalogueApi {
  async getPresetsAndInstruments1(
    view: wire.CatalogueView,
    cancelToken?: AbortSignal,
  ): Promise<PresetsAndInstruments1> {
    const path = wire.presetPaths.presetsAndInstruments
    const options = { queryParams: { view }, cancelToken }
    const { presets, instruments } = await this.getCatalogue(path, 'presetsAndInstruments', options)
    return { presets: presets.map((preset) => new Preset1(preset)), instruments }
  }

  /** Gives the preset as the service keeps it. */
  async save1(preset: Preset1): Promise<Preset1> {
    const sendData = JSON.stringify(preset.toMap())
    const saved = await this.ask(wire.presetPaths.save, object, {
      method: 'PUT',
      sendData,
      idempotent: true,
    })
    return Preset1.fromJson(saved)
  }

  async delete1(id: string): Promise<void> {
    await this.client.request(Origins.web + wire.presetPaths.delete, {
      method: 'DELETE',
      queryParams: { id },
    })
  }
}
