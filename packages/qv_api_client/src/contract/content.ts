export const uploadPaths = {
  open: '/upload/storage/v1/b/qvuau/o',
} as const

export const contentPaths = {
  saveAudio: '/api/project/saveAudio2/',
  saveNotes: '/api/project/saveNotes1/',
  saveTranscript: '/api/project/saveTranscript1/',
  addLoop: '/api/project/addLoopToProject2/',
  blobUrl: '/user-assets/bloburl3/:projectId/:serverId.:extension',
  blobUrlByReference: '/user-assets/bloburlbyreference2/:projectId/:reference/:extension',
  blob: '/user-assets/blob2/:projectId/:serverId.:extension',
  stems: '/api/stem/getStemProject1/',
  saveStems: '/api/stem/saveStemProject1/',
  videos: '/api/videolibrary/',
} as const

export const stretchPaths = {
  start: '/api/process/timestretch2/',
  poll: '/api/process/pollTask1/',
  result: '/user-assets/task/:id.ogg',
} as const

/** Uploaded objects are named by this and their name. */
export const storagePrefix = 'gs://qvuau/'

export interface OpenUploadQuery {
  readonly uploadType: 'resumable'
  readonly name: string
}

/** Answers the last chunk of an upload. */
export interface StoredObject {
  readonly name: string
}

/** Text parts of the multipart form. */
export interface SaveAudioForm {
  readonly id: string
  readonly blob_url: string
  readonly type: 'track' | 'stem'
  readonly journalReferenceId?: string
}

/** The text parts of the multipart form; the file part is "blob". */
export interface SaveTextForm {
  readonly id: string
  readonly journalReferenceId: string
}

export interface SavedBlob {
  readonly blob_id: string
}

export interface AddLoop {
  readonly projectId: string
  readonly loopId: string
  readonly journalReferenceId: string
  /** A whole number; "0" is the loop's own tempo. */
  readonly bpm?: string
  readonly chord?: string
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

export interface Transcript {
  readonly v: 1
  /** Word, start and end; seconds with three decimals. */
  readonly words: readonly { readonly w: string; readonly s: string; readonly e: string }[]
}

export interface StemProjectQuery {
  readonly id: string
  readonly version: number
}

export interface StemProject {
  readonly id: string
  readonly version: number
  readonly stems: readonly {
    readonly trackId: string
    readonly startBeat: number
    readonly length: number
    readonly blobId: string
    readonly checksum: string
  }[]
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

export interface StretchForm {
  readonly sourceUrl: string
  readonly destinationFormat: 'ogg'
  readonly timeRatio: string
  readonly frequencyRatio: string
  /** Seconds. */
  readonly maxDuration: string
}

export interface StretchTaskQuery {
  readonly taskId: string
}

export interface StretchTask {
  readonly id: string
  readonly status: 'PENDING' | 'FINISHED'
  readonly resultUrl: string | null
  readonly created: number
}
