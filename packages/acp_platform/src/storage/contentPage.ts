/*
 * Starts the whole app in a page for a user who is already signed in, and offers tests a small
 * global object to work it with. Opening builds a platform, puts the user into its store and loads
 * a song; the platform is then kept in a module variable that the other calls share. So open has
 * to finish before the rest is used, except for listing files, which reads the browser's storage
 * directly. Answers are plain values, since they have to leave the page.
 */
import { AudioCreationPlatform } from '@quavella/acp/AudioCreationPlatform'
import type { KorvaneAudioApi } from '@quavella/acp/audio/state/KorvaneAudioApi'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { LoadProject } from '@quavella/acp/project_management/commands/projectCommands'
import { AddAudioRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { ResourceController } from '@quavella/acp/resources/ResourceSlice'
import { SilentAudioApi } from '@quavella/acp/testing/SilentAudioApi'
import { SetUser, User } from '@quavella/acp/user/UserState'
import { HttpClient } from '@quavella/qapirequest/HttpClient'
import { Origins } from '@quavella/qapirequest/Origins'
import { BufferAudioBlob, FileAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { plainAudioRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { accountCalls, csrfHeader } from '@quavella/qv_api_client/contract/account'
import { type AppSettings, appServiceCalls } from '@quavella/qv_api_client/contract/appServices'
import { AblyRealtimeProvider } from '../AblyRealtimeProvider.ts'
import { DecoderStreamService } from '../codecs/DecoderStreamService.ts'
import { SharedPreferencesStorage } from '../SharedPreferencesStorage.ts'
import { KorvaneStorageManagerFactory } from './KorvaneStorageManagerFactory.ts'

/** The app in a browser that has this user's session. */
export async function openPlatform(
  projectId: string,
  userId: number,
  audioApi: KorvaneAudioApi,
): Promise<AudioCreationPlatform> {
  // These are global settings, so they come before anything that may build an address from them.
  // Everything is asked from the page's own origin, where the session is valid.
  Origins.web = Origins.storage = location.origin
  Origins.static = `${location.origin}/static`
  const client = new HttpClient()
  const { headers } = await client.request(location.origin + accountCalls.csrfToken.path, {
    method: 'POST',
  })
  // Added after the token was fetched, so that first request goes without it and all later ones of
  // this client carry it.
  client.addInterceptor((request, send) => {
    request.headers.set(csrfHeader, headers.get(csrfHeader) ?? '')
    return send(request)
  })
  const { data } = await client.request(location.origin + appServiceCalls.settings.path)
  const { permissionsPublicKey, realtime }: AppSettings = JSON.parse(data)
  const platform = await AudioCreationPlatform.withDefaultSlices({
    client,
    provider: new AblyRealtimeProvider(realtime, client, () => `${userId}`),
    storage: new SharedPreferencesStorage(localStorage),
    permissionsPublicKey,
    audioApi,
    storageManagerFactory: new KorvaneStorageManagerFactory(),
  })
  const nobody = {
    username: '',
    fullName: '',
    shortName: '',
    lastName: '',
    profileIcon: '',
    countryCode: undefined,
  }
  const rights = { educational: false, roles: [], aadcRestricted: false, activated: true, created: 0 }
  // The user comes before the song, so that loading already happens in this user's name.
  await platform.store.perform(new SetUser(new User({ id: userId, ...nobody, ...rights })))
  await platform.store.perform(new LoadProject(projectId), 'persist')
  return platform
}

/**
 * Unset until open is done, and replaced by the next open.
 */
let platform: AudioCreationPlatform
/**
 * A function, because the state is replaced with each change; a kept project would soon be out of
 * date.
 */
const project = () => platform.store.get(ProjectState).project

/** What a test asks of the app that it has opened in a browser. */
export const contentPage = {
  async open(projectId: string, userId: number): Promise<void> {
    platform = await openPlatform(projectId, userId, new SilentAudioApi())
  },

  /** Gives the id of the take. */
  async record(seconds: number): Promise<string> {
    // For 30 seconds that is 1,440,000 samples. The sine repeats about every 126 samples and first
    // peaks near index 31, which hear relies on.
    const samples = Float32Array.from({ length: seconds * 48000 }, (_, index) => Math.sin(index / 20))
    const data = new AudioData({ id: createUuid(), blob: new BufferAudioBlob([samples], 48000) })
    const [trackId, regionId] = [createUuid(), createUuid()]
    const region = {
      ...plainAudioRegion,
      trackId,
      regionId,
      data,
      dataStart: 0,
      dataEnd: seconds,
      startBeat: 0,
      length: 2 * seconds,
    }
    // The track gets its id from here, so that the region can name it before it exists. Joined
    // with andThen, both are performed as one command, the track first.
    const addTrack = new AddTrack('Take', Preset.empty, TrackType.vocals, { trackId })
    await platform.store.perform(addTrack.andThen(new AddAudioRegion(region)), 'persist', 'Record')
    // The take may not be stored or sent yet; isSafe and look tell when it is.
    return data.id
  },

  /** Whether the page may end without losing a take. */
  async isSafe(): Promise<boolean> {
    return !platform.getController(ResourceController).isAnythingAtRisk
  },

  /** Opens another song. */
  async turnTo(projectId: string): Promise<void> {
    await platform.store.perform(new LoadProject(projectId), 'persist')
  },

  /** The files of songs on this device. */
  async listFiles(): Promise<readonly string[]> {
    const files: string[] = []
    for await (const [name, folder] of (await navigator.storage.getDirectory()).entries()) {
      if (!name.startsWith('projects') || !(folder instanceof FileSystemDirectoryHandle)) continue
      // Names are stored encoded, and decoding can bring slashes back, so one folder name may
      // become several parts of the path.
      for await (const file of folder.keys()) files.push(decodeURIComponent(`${name}/${file}`))
    }
    // Leaves out what else lies there, such as the metadata file.
    return files.filter((name) => /\.(ogg|wav)$/.test(name))
  },

  // Takes the ids of the songs that still exist. The open song and those with unsent takes are
  // spared even when they are not named.
  async keepFilesOf(projectIds: readonly string[]): Promise<void> {
    await platform.getController(ResourceController).keepFilesOf(projectIds)
  },

  /** The loudest sample of a take, as the engine gets it. */
  async hear(id: string): Promise<number> {
    const { blob } = project().audioRegions.find(({ audioData }) => audioData.id === id)?.audioData ?? {}
    // An unknown take, or one whose sound is not in a file yet, counts as silent.
    if (!(blob instanceof FileAudioBlob)) return 0
    const { blocks } = await DecoderStreamService.decodeAll(blob.filePath, 48000)
    // Returns within the first block, which is enough for a wave that peaks after some 31 samples.
    // No blocks at all give 0.
    for await (const [samples] of blocks) return Math.max(...(samples ?? []))
    return 0
  },

  /** What the project knows of a take. */
  async look(id: string) {
    const data = project()
      .audioRegions.map(({ audioData }) => audioData)
      .find((audio) => audio.id === id)
    // Undefined as long as the project doesn't have the take, which can happen in a tab that did
    // not record it. The fields are copied out because the audio object itself can't be handed to
    // the test.
    return data && { isLoaded: data.isLoaded, duration: data.duration, serverId: data.serverId }
  },
}

// Names inside a module are not visible to code that a test evaluates, so the object has to be
// global.
Object.assign(globalThis, { contentPage })
