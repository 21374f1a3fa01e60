import {
  type Codec,
  integer,
  list,
  number,
  oneOf,
  only,
  optional,
  record,
  text,
  type Values,
} from '@quavella/qutils/codecs'
import { formatReal } from '@quavella/qutils/numbers'
import { answers, type Content, file, get, postForm, postParts, postQuery, put, putQuery } from './call.ts'
import { id, line } from './fields.ts'

export const uploadCalls = {
  /** Answers the address of the session that takes the chunks in a header. */
  open: postQuery('/upload/storage/v1/b/qvuau/o', { uploadType: oneOf('resumable'), name: line }),
  /** Takes one chunk. The last one is answered by the `name` of the object, the others with status 308. */
  chunk: putQuery('/upload/:id', { id }, answers<Content>()),
}

const stemProject = {
  id,
  version: integer,
  stems: list(record({ trackId: id, startBeat: number, length: number, blobId: id, checksum: line })),
}
export type StemProject = Values<typeof stemProject>

/** The reference is the id that the content has in the project's journal. */
const savedText = { id, blob: file, journalReferenceId: line }

const blob = { projectId: id, serverId: id, extension: id }

export const contentCalls = {
  saveAudio: postParts(
    '/api/project/saveAudio2/',
    { id, blob_url: line, type: oneOf('track', 'stem'), journalReferenceId: optional(line) },
    answers<SavedBlob>(),
  ),
  saveNotes: postParts('/api/project/saveNotes1/', savedText, answers<SavedBlob>()),
  saveTranscript: postParts('/api/project/saveTranscript1/', savedText, answers<SavedBlob>()),
  addLoop: put(
    '/api/project/addLoopToProject2/',
    {
      projectId: id,
      loopId: id,
      journalReferenceId: line,
      /** "0" is the loop's own tempo. */
      bpm: optional(only(text, 'a whole number in digits', (value) => /^\d{1,3}$/.test(value))),
      chord: optional(line),
    },
    answers<AddedLoop>(),
  ),
  blobUrl: get('/user-assets/bloburl3/:projectId/:serverId.:extension', blob, answers<BlobUrl>()),
  blobUrlByReference: get(
    '/user-assets/bloburlbyreference2/:projectId/:reference/:extension',
    { projectId: id, reference: line, extension: id },
    answers<BlobUrl>(),
  ),
  blob: get('/user-assets/blob2/:projectId/:serverId.:extension', blob, answers<Content>()),
  stems: get('/api/stem/getStemProject1/', { id, version: integer }, answers<StemProject>()),
  saveStems: put('/api/stem/saveStemProject1/', stemProject),
  videos: get('/api/videolibrary/', {}, answers<readonly Video[]>()),
}

/** Its text shows a fraction also for whole numbers: 1.0. */
const ratio: Codec<number> = { ...number, write: formatReal }

export const stretchCalls = {
  start: postForm(
    '/api/process/timestretch2/',
    {
      sourceUrl: line,
      destinationFormat: oneOf('ogg'),
      timeRatio: ratio,
      frequencyRatio: ratio,
      /** Seconds. */
      maxDuration: number,
    },
    answers<StretchTask>(),
  ),
  poll: get('/api/process/pollTask1/', { taskId: id }, answers<StretchTask>()),
  result: get('/user-assets/task/:id.ogg', { id }, answers<Content>()),
}

/** Uploaded objects are named by this and their name. */
export const storagePrefix = 'gs://qvuau/'

export interface SavedBlob {
  readonly blob_id: string
}

export interface AddedLoop {
  readonly blobId: string
}

export interface BlobUrl {
  readonly id: string
  readonly url: string
  readonly headers: Readonly<Record<string, string>>
}

export interface Notes {
  readonly v: 3
  /** Each "beat,pitch,velocity,length": "1.5,C4,0.800,0.250000". */
  readonly data: readonly string[]
}

export interface Video {
  readonly id: string
  readonly title: string
  readonly videoMetadataId: string
  readonly videoUrl1080p: string
  readonly videoUrl480p: string
  readonly videoBlobId480p: string
  readonly audioUrl?: string | null
  /** Seconds. */
  readonly duration: number
}

export interface StretchTask {
  readonly id: string
  readonly status: 'PENDING' | 'FINISHED'
  readonly resultUrl: string | null
  readonly created: number
}
