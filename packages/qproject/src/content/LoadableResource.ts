/** Content that a project names by id and that is loaded, kept and uploaded on its own. */
export interface LoadableResource {
  readonly id: string
  /** The content is here, not a placeholder. */
  readonly isLoaded: boolean
  /** The content still has to be uploaded. */
  readonly isDirty: boolean
}
