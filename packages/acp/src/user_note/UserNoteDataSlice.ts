import { NoRetry } from '@quavella/qapirequest/Retry'
import { NonLoadedNoteBlob, NoteBlob } from '@quavella/qproject/content/NoteBlob'
import { NoteData } from '@quavella/qproject/content/NoteData'
import type { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { type Codec, object } from '@quavella/qutils/codecs'
import { encodeJson } from '@quavella/qutils/json'
import { NoteMerger } from '../note_merging/NoteMerger.ts'
import { SetRegionData } from '../project_management/commands/regionCommands.ts'
import { noteData } from '../project_management/journalCodecs.ts'
import type { ContentClients } from '../resources/ContentClients.ts'
import { downloadText } from '../resources/downloadText.ts'
import { RegionContent } from '../resources/RegionContent.ts'
import { RegionContentSlice } from '../resources/RegionContentSlice.ts'
import type { DownloadKind, Transfer, UploadKind } from '../resources/ResourceKind.ts'
import type { ResourceLoaderService } from '../resources/ResourceLoaderService.ts'
import { noteDataRetry } from '../resources/resourceRetries.ts'
import { TrackingHelper } from '../resources/TrackingHelper.ts'

/** The notes of the open project. */
export class UserNoteDataSlice extends RegionContentSlice<NoteData, NoteRegion> {
  constructor(clients: ContentClients, loader: ResourceLoaderService) {
    const notes = new UserNotes(clients)
    const merger = new NoteMerger(loader, new UserNotes(clients))
    super(noteContent, loader, { download: notes, upload: notes }, merger)
  }
}

const noteContent = new RegionContent<NoteData, NoteRegion>({
  type: NoteData,
  areRegionsEqual: (a, b) => a.areTrackNoteRegionsEqual(b),
  regionsOf: (track) => track.noteRegions,
  contentOf: (region) => region.noteData.own,
  isMissing: (data) => data.isLoading,
  withContent: (region, notes, { type }) => region.fill(notes, type),
  share: (place, { noteData: data }) => new SetRegionData({ ...place, ignoreOnClientIdMismatch: true, data }),
})

/** With the notes themselves, which no journal has. */
const keptNotes: Codec<NoteData> = {
  write: (data) => ({ ...object.read(noteData.write(data)), notes: data.toJson() }),
  read(json) {
    const { notes, ...form } = object.read(json)
    return noteData.read(form).copy({ blob: NoteBlob.fromJson(object.read(notes)) })
  },
}

class UserNotes implements DownloadKind<NoteData>, UploadKind<NoteData> {
  readonly type = NoteData
  readonly keptForm = { name: 'notes', codec: keptNotes }
  readonly downloadRetry = noteDataRetry.download
  readonly uploadRetry = noteDataRetry.upload
  readonly isPartOfHistory = true
  private readonly clients: ContentClients
  private readonly tracking: TrackingHelper

  constructor(clients: ContentClients) {
    this.clients = clients
    this.tracking = new TrackingHelper('UserNoteResourceService', clients.tracker)
  }

  toCommand(data: NoteData) {
    return noteContent.put(data)
  }

  markFailed(data: NoteData): NoteData {
    return data.copy({ blob: new NonLoadedNoteBlob({ failedLoading: true }) })
  }

  async download(transfer: Transfer<NoteData>): Promise<NoteData> {
    const { blob, id } = transfer.resource
    const stretched = blob instanceof NonLoadedNoteBlob ? blob.stretched : undefined
    if (stretched) {
      // Whoever stretched them may not have had the notes either.
      const notes = await this.download({ ...transfer, resource: stretched.data })
      return notes.stretch(stretched.ratio, id)
    }
    const { json, serverId } = await downloadText(this.clients, transfer, 'not')
    return transfer.resource.copy({ serverId, blob: NoteBlob.fromJson(json) })
  }

  async upload({ projectId, resource, signal }: Transfer<NoteData>): Promise<NoteData> {
    const json = encodeJson(resource.toJson())
    const options = { cancelToken: signal, retry: new NoRetry() }
    const serverId = await this.clients.assets.saveNotes1(projectId, json, resource.id, options)
    this.tracking.trackSaveResourceSuccess('Uploaded note blob', {
      serverId,
      number_of_notes: resource.notes.length,
      resource_id: resource.id,
    })
    return resource.setServerId(serverId)
  }
}
