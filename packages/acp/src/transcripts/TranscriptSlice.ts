/*
 * Ties the transcripts of audio regions to the loading and saving of resources.
 * `transcriptContent` tells the base slice how to find a transcript in a region and put it there,
 * while `Transcripts` moves the words to and from the service. Both directions return a copy that
 * carries the server id, and `toCommand` turns such a copy into the command that puts it into the
 * project.
 */
import { NonLoadedTranscriptBlob, Transcript, TranscriptBlob } from '@quavella/qproject/content/Transcript'
import type { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { type Codec, object, text } from '@quavella/qutils/codecs'
import { encodeJson } from '@quavella/qutils/json'
import { SetRegionTranscript } from '../project_management/commands/regionCommands.ts'
import type { ContentClients } from '../resources/ContentClients.ts'
import { downloadText } from '../resources/downloadText.ts'
import { RegionContent } from '../resources/RegionContent.ts'
import { RegionContentSlice } from '../resources/RegionContentSlice.ts'
import type { DownloadKind, Transfer, UploadKind } from '../resources/ResourceKind.ts'
import type { ResourceLoaderService } from '../resources/ResourceLoaderService.ts'
import { transcriptRetry } from '../resources/resourceRetries.ts'
import { TrackingHelper } from '../resources/TrackingHelper.ts'

/** What is said in the audio of the open project. */
export class TranscriptSlice extends RegionContentSlice<Transcript, AudioRegion> {
  constructor(clients: ContentClients, loader: ResourceLoaderService) {
    // One instance serves both directions. It is a local since `this` can't be used before
    // `super`; the class and `transcriptContent` stand further down, which works because the
    // constructor runs only once the module has been evaluated.
    const transcripts = new Transcripts(clients)
    super(transcriptContent, loader, { download: transcripts, upload: transcripts })
  }
}

const transcriptContent = new RegionContent<Transcript, AudioRegion>({
  type: Transcript,
  areRegionsEqual: (a, b) => a.areTrackAudioRegionsEqual(b),
  regionsOf: (track) => track.audioRegions,
  contentOf: (region) => region.transcript,
  isMissing: (transcript) => transcript.isLoading,
  withContent: (region, transcript) => region.set({ transcript }),
  // A region without a transcript gives `source: undefined` instead of an object with an empty
  // transcript in it.
  share: (place, { transcript }) =>
    new SetRegionTranscript({
      ...place,
      ignoreOnClientIdMismatch: true,
      source: transcript && { transcript },
    }),
})

const keptTranscript: Codec<Transcript> = {
  // The server id is not written, so `read` builds the transcript from its id and words alone.
  write: (words) => ({ id: words.id, words: words.toJson() }),
  read(json) {
    const { id, words } = object.read(json)
    return new Transcript({ id: text.read(id), transcriptBlob: TranscriptBlob.fromJson(object.read(words)) })
  },
}

class Transcripts implements DownloadKind<Transcript>, UploadKind<Transcript> {
  readonly type = Transcript
  readonly keptForm = { name: 'transcripts', codec: keptTranscript }
  readonly downloadRetry = transcriptRetry.download
  readonly uploadRetry = transcriptRetry.upload
  private readonly clients: ContentClients
  private readonly tracking: TrackingHelper

  constructor(clients: ContentClients) {
    this.clients = clients
    this.tracking = new TrackingHelper('TranscriptResourceService', clients.tracker)
  }

  toCommand(transcript: Transcript) {
    return transcriptContent.put(transcript)
  }

  markFailed(transcript: Transcript): Transcript {
    // The id stays and only the words are replaced, so the result still stands for the same
    // transcript.
    return transcript.copy({ transcriptBlob: new NonLoadedTranscriptBlob({ failedLoading: true }) })
  }

  async download(transfer: Transfer<Transcript>): Promise<Transcript> {
    const { json, serverId } = await downloadText(this.clients, transfer, 'tra')
    // The client id comes from the resource that was asked for; the answer adds the server id and
    // the words.
    return transfer.resource.copy({ serverId, transcriptBlob: TranscriptBlob.fromJson(json) })
  }

  async upload({ projectId, resource, signal, onProgress }: Transfer<Transcript>): Promise<Transcript> {
    const json = encodeJson(resource.toJson())
    const options = { cancelToken: signal, onUploadProgress: onProgress }
    const serverId = await this.clients.projects.saveTranscript1(projectId, json, resource.id, options)
    const { transcriptBlob: blob } = resource
    // Reached only when the save has succeeded, as a rejected request leaves the method before
    // this. A blob that isn't a `TranscriptBlob` has no words to count and is reported with 0.
    this.tracking.trackSaveResourceSuccess('Saved transcript', {
      serverId,
      words: blob instanceof TranscriptBlob ? blob.words.length : 0,
      resource_id: resource.id,
    })
    // The resource passed in keeps its old server id; callers have to go on with the returned
    // copy.
    return resource.copy({ serverId })
  }
}
