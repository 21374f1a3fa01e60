import { AudioPreviewController } from '@quavella/acp/audio/mixdown/AudioPreviewController'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { canPlayNotes } from '@quavella/acp/sampler/canPlay'
import { StorageKey } from '@quavella/acp/storage/StorageApi'
import type { Project } from '@quavella/qproject/project/Project'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { filter, firstValueFrom, map } from 'rxjs'
import type { StudioSession } from '../../studio_session/StudioSession.ts'

const sampleRate = 48_000
/** In seconds, for what still sounds behind the last region. */
const tail = 5

const isHere = (project: Project) => project.finishedLoadingBlobs && project.tracks.values.every(canPlayNotes)

/** Mixes the open song on this device, as it is once all that sounds is here, and hands it to other apps. */
export async function shareMixdown({ needs, store }: Pick<StudioSession, 'needs' | 'store'>): Promise<void> {
  const projects = store.stateStream(ProjectState).pipe(map((state) => state.project))
  const { id } = store.get(ProjectState).project
  const open = await firstValueFrom(projects.pipe(filter((project) => project.id !== id || isHere(project))))
  // The user has gone elsewhere.
  if (open.id !== id) return
  const project = open.copy({ id: createUuid() })
  const controller = needs.audioEngineService.getController(AudioPreviewController)
  const pieces = controller.renderProjectMixdown({
    project,
    sampleRate,
    channels: 2,
    schedulingStartSeconds: 0,
    schedulingEndSeconds: project.getDryDuration(project.tempo) + tail,
    normalize: true,
    fade: true,
    tapPoint: 'postMaster',
  })
  const place = { resourceId: createUuid(), projectId: project.id, sampleRate }
  const storage = needs.storageManagerFactory.getProjectStorageManager(project.id)
  try {
    const blob = await controller.storeAudioStream(place, pieces.pipe(map((piece) => piece.blob.channels)))
    const wav = await storage.readAudioBytes(blob, 'wav', new StorageKey(place.resourceId), 'project')
    if (!wav) throw new Error('The mix could not be kept')
    // Others may read it after it is gone from here.
    const file = new File([await wav.arrayBuffer()], `${project.title}.wav`, { type: wav.type })
    await needs.shareService.shareXFiles([file])
  } finally {
    const files = storage.getFileStorage('project')
    for (const key of await files.listKeys()) await files.delete(key)
  }
}
