/*
 * Tells the container how to make the services for projects, folders, playlists, exports and
 * collaboration. The small API clients are imported directly and get the shared `HttpClient`. The
 * larger services are imported as types, which vanish at run time, and their classes are loaded by
 * `import()` when somebody first asks. Turning such a type import into a plain one would load the
 * class with this table again. Several of these services need `AudioEngineService`, so asking for
 * them starts the sound engine.
 */
import { DefaultJournalApi } from '@quavella/qv_api_client/journals/DefaultJournalApi'
import { DefaultSnapshotApi } from '@quavella/qv_api_client/journals/DefaultSnapshotApi'
import { FoldersApi } from '@quavella/qv_api_client/projects/FoldersApi'
import { ProjectApi } from '@quavella/qv_api_client/projects/ProjectApi'
import type { CollaboratorService } from '../song/collaboration/CollaboratorService.ts'
import { DiscussionService } from '../song/collaboration/DiscussionService.ts'
import { InviteService } from '../song/collaboration/InviteService.ts'
import type { ExportService } from '../song/mixes/ExportService.tsx'
import { StreamClient } from '../song/mixes/StreamClient.ts'
import type { SongContentService } from '../song/peaks/SongContentService.ts'
import type { AudioPlayerHandler } from '../song/playlist/AudioPlayerHandler.ts'
import type { PlaylistPlaybackService } from '../song/playlist/PlaylistPlaybackService.ts'
import { ProjectClient } from '../song/projects/ProjectClient.ts'
import type { ProjectListService } from '../song/projects/ProjectListService.ts'
import type { SongPictureService } from '../song/projects/SongPictureService.ts'
import { client, type FactoriesOf, service } from './Services.ts'

/** Projects, folders, and people who make music together. */
export interface OrganizerServices {
  AudioPlayerHandler: AudioPlayerHandler
  CollaboratorService: CollaboratorService
  DefaultJournalApi: DefaultJournalApi
  DefaultSnapshotApi: DefaultSnapshotApi
  /**
   * Made with `client` in spite of its name: the class takes the `HttpClient` as its sole
   * argument, and no `init` is called.
   */
  DiscussionService: DiscussionService
  FoldersApi: FoldersApi
  ExportService: ExportService
  InviteService: InviteService
  PlaylistPlaybackService: PlaylistPlaybackService
  ProjectApi: ProjectApi
  ProjectClient: ProjectClient
  /**
   * Cannot be had without the sound engine, and so fails when `AudioEngineService` does, for
   * example when nobody is signed in. `PlaylistPlaybackService` needs this one and shares that
   * fate.
   */
  ProjectListService: ProjectListService
  /**
   * Gets by with `HttpClient` and `StorageManagerFactory`, so it can be used without starting the
   * sound engine.
   */
  SongContentService: SongContentService
  SongPictureService: SongPictureService
  StreamClient: StreamClient
}

/**
 * Needs that meet again further down are made once. `ProjectListService` asks for
 * `AudioEngineService` and also for `TakeKeeper` and `SongPictureService`, which ask for the same
 * engine; the container answers them all with one promise.
 */
export const organizerServices: FactoriesOf<OrganizerServices> = {
  AudioPlayerHandler: async () => {
    // The local name hides the type import of the same name, which has no value at run time and
    // could not be constructed.
    const { AudioPlayerHandler } = await import('../song/playlist/AudioPlayerHandler.ts')
    return new AudioPlayerHandler()
  },
  CollaboratorService: service(
    async () => (await import('../song/collaboration/CollaboratorService.ts')).CollaboratorService,
    'AudioEngineService',
    'HttpClient',
  ),
  DefaultJournalApi: client(DefaultJournalApi),
  DefaultSnapshotApi: client(DefaultSnapshotApi),
  DiscussionService: client(DiscussionService),
  FoldersApi: client(FoldersApi),
  ExportService: service(
    async () => (await import('../song/mixes/ExportService.tsx')).ExportService,
    'AudioEngineService',
    'DefaultSnapshotApi',
    'ProjectApi',
    'ShareService',
    'SnackBarService',
    'StreamClient',
  ),
  InviteService: client(InviteService),
  PlaylistPlaybackService: service(
    async () => (await import('../song/playlist/PlaylistPlaybackService.ts')).PlaylistPlaybackService,
    'AudioEngineService',
    'AudioPlayerHandler',
    'ErrorReportingService',
    'ProjectListService',
    'StreamClient',
  ),
  ProjectApi: client(ProjectApi),
  ProjectClient: client(ProjectClient),
  ProjectListService: service(
    async () => (await import('../song/projects/ProjectListService.ts')).ProjectListService,
    'AudioEngineService',
    'DefaultJournalApi',
    'DefaultSnapshotApi',
    'FoldersApi',
    'ProjectApi',
    'ProjectClient',
    'SongPictureService',
    'TakeKeeper',
  ),
  SongContentService: service(
    async () => (await import('../song/peaks/SongContentService.ts')).SongContentService,
    'HttpClient',
    'StorageManagerFactory',
  ),
  SongPictureService: service(
    async () => (await import('../song/projects/SongPictureService.ts')).SongPictureService,
    'AudioEngineService',
    'Preferences',
    'SongContentService',
  ),
  StreamClient: client(StreamClient),
}
