/*
 * Runs inside the browser for the benchmark, which reaches it through the global object. Opening
 * builds the engine and the platform and keeps them in module variables together with the
 * analyser, so it has to finish before drums can be struck. Striking then polls the analyser to
 * learn when sound begins.
 */
import type { AudioCreationPlatform } from '@quavella/acp/AudioCreationPlatform'
import { LoopsController } from '@quavella/acp/loops/LoopsController'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { EngineAudioApi } from '@quavella/korvane_audio_api/EngineAudioApi'
import { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { TrackType } from '@quavella/qproject/TrackType'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { openPlatform } from '../storage/contentPage.ts'
import { listenToEngine } from '../testing/listenToEngine.ts'
import { BrowserEngineHost } from './BrowserEngineHost.ts'

const kick = 36

let platform: AudioCreationPlatform
let api: EngineAudioApi
let listen: () => AnalyserNode

/** What the benchmark asks of the app that it has opened in a browser. */
export const firstNotePage = {
  async open(projectId: string, userId: number): Promise<void> {
    listen = listenToEngine()
    api = new EngineAudioApi(await BrowserEngineHost.create())
    platform = await openPlatform(projectId, userId, api)
    await api.resume()
  },

  /** Adds drums and strikes them until they sound: gives the milliseconds from one to the other. */
  async strikeNewDrums(): Promise<number> {
    const loops = platform.getController(LoopsController)
    const preset = await loops.getDefaultPresetForTrackType(TrackType.drums)
    if (!preset) throw new Error('The catalogue has no drums')
    // Waits until earlier drums have faded, or their tail would pass for the new sound.
    while (listenFor(0.0001)) await rest()
    const trackId = createUuid()
    // The clock starts here, so neither the search for the preset nor the wait for silence counts.
    const start = performance.now()
    await platform.store.perform(new AddTrack('Drums', preset, TrackType.drums, { trackId }), 'persist')
    // Strikes again about every 10 ms, with a new note number each time, until a sample exceeds
    // 0.01. The result is therefore only as fine as that pause.
    for (let note = 1; !listenFor(0.01); note++) {
      await api.startNote(new TrackChannelId(trackId), note, kick, 1)
      await rest()
    }
    return performance.now() - start
  },
}

const rest = () => new Promise((resolve) => setTimeout(resolve, 10))

/** Whether anything sounds that is louder. */
function listenFor(level: number): boolean {
  const samples = new Float32Array(2048)
  listen().getFloatTimeDomainData(samples)
  return samples.some((sample) => Math.abs(sample) > level)
}

Object.assign(globalThis, { firstNotePage })
