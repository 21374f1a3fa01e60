import type { Command } from '@quavella/freedux/Command'
import { NotFoundException } from '@quavella/qapirequest/ApiException'
import { CanceledError } from '@quavella/qapirequest/RemoteException'
import { NoRetry } from '@quavella/qapirequest/Retry'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import { whenFailed } from '@quavella/qutils/promises'
import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
import type { LoopApi } from '@quavella/qv_api_client/catalogues/LoopApi'
import type { CatalogueView } from '@quavella/qv_api_client/contract/catalogue'
import { CatalogueService } from '../catalogues/CatalogueService.ts'
import type { ContentClients } from '../resources/ContentClients.ts'
import type { Transfer } from '../resources/ResourceKind.ts'
import { TrackingHelper } from '../resources/TrackingHelper.ts'
import { AddLoops, LoopsState } from './LoopsState.ts'

export class LoopsService extends CatalogueService {
  private readonly api: LoopApi
  private readonly clients: ContentClients
  private readonly tracking: TrackingHelper

  constructor(api: LoopApi, clients: ContentClients) {
    super('loops')
    this.api = api
    this.clients = clients
    this.tracking = new TrackingHelper('LoopAudioDataUploader', clients.tracker)
  }

  protected async download(view: CatalogueView, signal: AbortSignal): Promise<Command<unknown>> {
    return new AddLoops(view, await this.api.callSearchApi(view, signal))
  }

  /**
   * Has the service add the loop that this audio was made of to the project, instead of sending the sound. Gives its
   * server id; none when there is no such loop, or only for this user.
   */
  async addToProject({ resource, projectId, signal }: Transfer<AudioData>): Promise<string | undefined> {
    const { id: clientId, ancestor } = resource
    const loop = ancestor && (await this.findLoop(ancestor.loopId))
    if (!loop || loop.status === 'private') return undefined
    signal.throwIfAborted()
    const { shouldNotStretch, stretchBpm, chord } = ancestor
    const bpm = shouldNotStretch ? 0 : stretchBpm
    const added = { projectId, loopId: loop.id, clientId, bpm, chord: chord?.toString() }
    const extras = { loop_id: loop.id, bpm: bpm ?? 0 }
    const request = this.clients.assets.addLoopToProject2(added, {
      cancelToken: signal,
      retry: new NoRetry(),
    })
    const tracked = whenFailed(request, (error) => {
      const what = error instanceof CanceledError ? 'Cancelled adding' : 'Failed to add'
      this.tracking.trackSaveResourceError(`${what} loop to project`, error, extras)
    })
    const serverId = await ifFound(tracked)
    if (serverId === undefined) return undefined
    this.tracking.trackSaveResourceSuccess(`Added loop ${loop.id} to project ${projectId}`, {
      server_id: serverId,
      ...extras,
    })
    return serverId
  }

  /** The list may lack it, or not be here yet. */
  async findLoop(id: string): Promise<Loop1 | undefined> {
    const known = this.store.get(LoopsState).loops.get(id)
    return known ?? ifFound(this.api.getLoop1(id))
  }
}

const ifFound = <Value>(answer: Promise<Value>): Promise<Value | undefined> =>
  answer.catch((error) => {
    if (error instanceof NotFoundException) return undefined
    throw error
  })
