import type { ITempo } from '@quavella/qtime/ITempo'
import { text } from '@quavella/qutils/codecs'
import type { JsonObject } from '@quavella/qutils/json'
import { VideoData } from '../content/VideoData.ts'
import { MediaRegion, type MediaWindow, readMediaFields } from './MediaRegion.ts'
import { type Contents, checkVersion, type RegionData, type RegionFields, writeMetadata } from './Region.ts'

interface VideoRegionFields extends RegionFields, MediaWindow {
  videoData: VideoData
}

/** A window of a video on the time line; it is never split. */
export class VideoRegion extends MediaRegion {
  readonly videoData: VideoData

  constructor(fields: VideoRegionFields) {
    super(fields)
    this.videoData = fields.videoData
  }

  /** Refuses a region whose video is not among `videoDatas`. */
  static fromJson(json: JsonObject, videoDatas: Contents<VideoData>, tempo: ITempo): VideoRegion {
    checkVersion(json)
    const dataId = text.read(json.video_data_id)
    const videoData = videoDatas.get(dataId)
    if (!videoData) throw new ReferenceError(`video data missing: ${dataId}`)
    return new VideoRegion({
      id: text.read(json.id),
      videoData,
      ...readMediaFields(json),
      tempo,
    })
  }

  override copy(changes: Partial<VideoRegionFields>): this {
    return super.copy(changes)
  }

  override set(changes: Partial<VideoRegionFields>): this {
    return super.set(changes)
  }

  get data(): VideoData {
    return this.videoData
  }

  protected get mediaEnd(): number | undefined {
    return this.videoData.duration
  }

  setData(data: RegionData): this {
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
    return {
      v: 1,
      id: this.id,
      video_data_id: this.videoData.id,
      ...this.windowJson(),
      ...writeMetadata(this),
    }
  }
}
