import {
  list,
  type MembersOf,
  number,
  optional,
  type ReadBy,
  record,
  text,
  textForm,
} from '@quavella/qutils/codecs'
import { contentCalls, type Video } from '../contract/content.ts'
import { ServiceApi } from '../ServiceApi.ts'

const videoLibraryItem = record({
  id: textForm,
  title: text,
  videoUrl1080p: text,
  videoUrl480p: text,
  audioUrl: optional(text),
  /** Seconds. */
  duration: number,
} satisfies MembersOf<Video>)
type VideoLibraryItem = ReadBy<typeof videoLibraryItem>

export class VideoLibraryApi extends ServiceApi {
  getLibrary(): Promise<readonly VideoLibraryItem[]> {
    return this.ask(contentCalls.videos, {}, list(videoLibraryItem), { idempotent: true })
  }
}
