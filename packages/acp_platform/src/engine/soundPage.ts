/*
 * Lets a test try the audio path inside a browser: a generated tone is stored as Ogg, played
 * through the live engine, and mixed down. Storing comes first, because both others build a fresh
 * engine and project around the stored file and fail without it. The files outlive a reload, so
 * storing and playing can happen in different loads of the page.
 */
import { AudioSlice } from '@quavella/acp/audio/AudioSlice'
import { CoreSlice } from '@quavella/acp/core/CoreSlice'
import { FxRegistrySlice } from '@quavella/acp/fx_registry/FxRegistrySlice'
import { SetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { ProjectManagementSlice } from '@quavella/acp/project_management/ProjectManagementSlice'
import { StorageKey } from '@quavella/acp/storage/StorageApi'
import { CommittingHistory } from '@quavella/acp/testing/CommittingHistory'
import { UserSlice } from '@quavella/acp/user/UserState'
import { Store } from '@quavella/freedux/Store'
import { EngineAudioApi } from '@quavella/korvane_audio_api/EngineAudioApi'
import { projectOf, regionOf, sampleRate } from '@quavella/korvane_audio_api/testing/EngineStudio'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import type { Project } from '@quavella/qproject/project/Project'
import { lastValueFrom } from 'rxjs'
import { SharedPreferencesStorage } from '../SharedPreferencesStorage.ts'
import { KorvaneStorageManagerFactory } from '../storage/KorvaneStorageManagerFactory.ts'
import { listenToEngine } from '../testing/listenToEngine.ts'
import { BrowserEngineHost } from './BrowserEngineHost.ts'

const seconds = 10
/**
 * One turn of the sine takes 32 samples, which is 1500 Hz at 48000 samples a second.
 */
const tone = new BufferAudioBlob(
  [Float32Array.from({ length: seconds * sampleRate }, (_, index) => 0.5 * Math.sin((index * Math.PI) / 16))],
  sampleRate,
)
const key = new StorageKey('tone')
const files = new KorvaneStorageManagerFactory().getProjectStorageManager('sound page')

/** What a test asks of the page that it has opened. */
export const soundPage = {
  /** Keeps a tone of 1500 Hz as Ogg, and tells the type that it got. */
  async store(): Promise<string | undefined> {
    const wav = await files.readAudioBytes(tone, 'ogg', key, 'project')
    // A key of its own keeps this intermediate file apart from the final one.
    const stored = await files.storeAudioBytes(wav as Blob, 'wav', new StorageKey('raw tone'))
    const ogg = await files.readAudioBytes(stored, 'ogg', new StorageKey('raw tone'), 'project')
    // Playing and mixing look under this key.
    await files.storeAudioBytes(ogg as Blob, 'ogg', key)
    return ogg?.type
  },

  /** Plays the stored tone and gives the loudest frequency that goes to the loudspeaker, in Hz. */
  async play(): Promise<number> {
    const analyser = listenToEngine()
    const { api } = await open()
    await api.play()
    // These 1024 bins are half of a 2048-point transform, so each is sampleRate / 2048 wide. At
    // 48000 that is about 23.4 Hz, and bin 64 gives exactly 1500.
    const levels = new Float32Array(1024)
    // Looks every 100 ms until some bin reaches -40 dB, because before the sound arrives the
    // loudest bin would mean nothing. If it stays silent, only the test's time limit ends the
    // wait.
    do {
      await new Promise((resolve) => setTimeout(resolve, 100))
      analyser().getFloatFrequencyData(levels)
    } while (Math.max(...levels) < -40)
    return (levels.indexOf(Math.max(...levels)) * sampleRate) / 2048
  },

  /** The loudest sample of a mix. */
  async mix(): Promise<number> {
    const { api, project } = await open()
    // One second of the ten is enough to find the peak of a steady tone.
    const options = { project, sampleRate, channels: 2, schedulingStartSeconds: 0, schedulingEndSeconds: 1 }
    const mix = api.renderProjectMixdown({ ...options, normalize: true, fade: false, tapPoint: 'postMaster' })
    const { blob } = await lastValueFrom(mix)
    // Only the first channel is measured; without any channel the peak is 0.
    const [left = new Float32Array()] = blob.channels
    return left.reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0)
  },
}

async function open(): Promise<{ readonly api: EngineAudioApi; readonly project: Project }> {
  const blob = await files.readPlatformAudioBlob(key, 'project')
  if (!blob) throw new Error('Nothing is stored')
  // The region is made from the generated tone but is handed the stored blob as its audio data.
  const project = projectOf([regionOf(tone, { audioData: new AudioData({ id: 'tone', blob }) })])
  const api = new EngineAudioApi(await BrowserEngineHost.create())
  const storage = new SharedPreferencesStorage(localStorage)
  // Saving hands the blob straight back, so the slice writes no further files.
  const audio = new AudioSlice({ api, storage, saveAudioBlob: async (saved) => saved })
  const slices = [
    new ProjectManagementSlice(),
    audio,
    new CoreSlice(),
    new UserSlice(),
    new FxRegistrySlice(),
  ]
  const store = await Store.fromSlices(slices, {}, () => new CommittingHistory())
  // The project goes in through the store, whose slices must exist by then, and the engine resumes
  // only afterwards.
  await store.perform(new SetProject(project), 'persist')
  await api.resume()
  return { api, project }
}

Object.assign(globalThis, { soundPage })
