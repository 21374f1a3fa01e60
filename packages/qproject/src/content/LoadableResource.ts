/** Content that a project names by id and that is loaded, kept and uploaded on its own. */
export interface LoadableResource {
  readonly id: string
  /** The content is here, not a placeholder. */
  readonly isLoaded: boolean
  /** The content still has to be uploaded. */
  readonly isDirty: boolean
}

interface Content<Blob> {
  readonly isLoading: boolean
  readonly isLoaded: boolean
  readonly serverId?: string | undefined
  readonly blob: Blob
  copy(changes: { blob?: Blob; serverId?: string | undefined }): this
}

/**
 * What becomes of content when word of the same comes: from others it never takes away what is loaded here, and
 * what was loaded here changes nothing that others know.
 */
export function renewContent<Data extends Content<unknown>>(present: Data, news: Data): Data {
  if (news.isLoading) return present.isLoaded ? news.copy({ blob: present.blob }) : news
  return present.isLoading
    ? present.copy({ blob: news.blob, serverId: present.serverId ?? news.serverId })
    : news
}
