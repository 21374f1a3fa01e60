/*
 * Ties a window on the time line to the video it plays. Stored regions name their video by id
 * only, so the videos must be at hand before fromJson can run. The base class supplies the fields
 * and the copying, while this class supplies the video, its length and the refusal to split.
 */
import type { ITempo } from '@quavella/qtime/ITempo'
import type { JsonObject } from '@quavella/qutils/json'
import { VideoData } from '../content/VideoData.ts'
import { type MediaFields, MediaRegion, readMediaRegion } from './MediaRegion.ts'
import { type Contents, findContent, type RegionData, storedMetadata } from './Region.ts'
import { mediaFields, writeFields } from './regionFields.ts'

interface VideoRegionFields extends MediaFields {
  readonly videoData: VideoData
}

/** A window of a video on the time line; it is never split. */
export class VideoRegion extends MediaRegion<VideoRegionFields> {
  readonly videoData: VideoData

  constructor(fields: VideoRegionFields) {
    super(fields)
    this.videoData = fields.videoData
  }

  /** Refuses a region whose video is not among `videoDatas`. */
  static fromJson(json: JsonObject, videoDatas: Contents<VideoData>, tempo: ITempo): VideoRegion {
    return new VideoRegion({
      ...readMediaRegion(json),
      videoData: findContent(videoDatas, json.video_data_id, 'video data'),
      tempo,
    })
  }

  get data(): VideoData {
    return this.videoData
  }

  /**
   * The end of the media is the video's duration, and undefined while that isn't known.
   */
  protected get mediaEnd(): number | undefined {
    return this.videoData.duration
  }

  setData(data: RegionData): this {
    // RegionData covers other kinds of content too, so the kind is checked at run time.
    if (!(data instanceof VideoData)) throw new TypeError('Not video data')
    return this.set({ videoData: data })
  }

  override canSplit(): boolean {
    return false
  }

  split(_createId: () => string, beat: number): never {
    this.refuseSplit(beat)
  }

  toJson(): JsonObject {
    // Neither the video itself nor the tempo is written, which is why fromJson asks for both.
    return {
      v: 1,
      id: this.id,
      video_data_id: this.videoData.id,
      ...writeFields(mediaFields, this),
      ...storedMetadata.toMembers(this.regionMetadata),
    }
  }
}
