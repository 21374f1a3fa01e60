/** Content that a project names by id and that is loaded, kept and uploaded on its own. */
export interface LoadableResource {
  readonly id: string
  /** The content is here, not a placeholder. */
  readonly isLoaded: boolean
  /** The content still has to be uploaded. */
  readonly isDirty: boolean
  /** Its name on the service, once uploaded. */
  readonly serverId?: string | undefined
}

interface Content<Blob> {
  readonly isLoaded: boolean
  readonly blob: Blob
  copy(changes: { blob: Blob }): this
}

/** What becomes of content when others tell something new of the same: what is loaded here stays. */
export const renewContent = <Data extends Content<unknown>>(present: Data, news: Data): Data =>
  present.isLoaded && !news.isLoaded ? news.copy({ blob: present.blob }) : news
