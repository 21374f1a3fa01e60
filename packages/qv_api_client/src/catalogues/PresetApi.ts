/*
 * Reads, saves and deletes presets. A view comes through the catalogue parser as plain records,
 * which become `Preset1` here, while the instruments stay plain data. Saving sends the preset's
 * own map and reads the answer into a new preset.
 */
import { Origins } from '@quavella/qapirequest/Origins'
import { object } from '@quavella/qutils/codecs'
import * as wire from '../contract/catalogue.ts'
import { CatalogueApi } from './CatalogueApi.ts'
import { Preset1 } from './Preset1.ts'
import type { SampledInstrument1 } from './PresetsAndInstruments1.ts'

interface PresetsAndInstruments1 {
  readonly presets: readonly Preset1[]
  readonly instruments: readonly SampledInstrument1[]
}

export class PresetApi extends CatalogueApi {
  async getPresetsAndInstruments1(
    view: wire.CatalogueView,
    cancelToken?: AbortSignal,
  ): Promise<PresetsAndInstruments1> {
    const call = wire.presetCalls.presetsAndInstruments
    const { presets, instruments } = await this.getCatalogue(call, { view }, 'presetsAndInstruments', {
      cancelToken,
    })
    return { presets: presets.map((preset) => new Preset1(preset)), instruments }
  }

  /** Gives the preset as the service keeps it. */
  async save1(preset: Preset1): Promise<Preset1> {
    // `toMap` leaves out `created`, so only the returned preset has the time that the service
    // keeps; the one passed in is unchanged.
    const { method, path } = wire.presetCalls.save
    const { data } = await this.client.request(Origins.web + path, {
      method,
      sendData: JSON.stringify(preset.toMap()),
      idempotent: true,
      responseType: 'json',
    })
    return Preset1.fromJson(object.read(data))
  }

  async delete1(id: string): Promise<void> {
    await this.send(wire.presetCalls.delete, { id })
  }
}
