import { collect } from '@quavella/qutils/iterables'
import { SortedMap } from '@quavella/qutils/SortedMap'
import type { CatalogueView } from '@quavella/qv_api_client/contract/catalogue'

/** What has no id can't be referred to, and is left out. */
export interface Identified {
  readonly id?: string | undefined
}

/** The entries of a catalogue, by view and there by id. Two are equal only when they are the same. */
export class Views<Entry extends Identified> {
  static readonly empty: Views<never> = new Views(SortedMap.empty)
  private readonly byView: SortedMap<SortedMap<Entry>>
  #entries: SortedMap<Entry> | undefined

  private constructor(byView: SortedMap<SortedMap<Entry>>) {
    this.byView = byView
  }

  /** By id. Where several views have an id the first of them counts: pending, public, user. */
  get entries(): SortedMap<Entry> {
    this.#entries ??= this.byView.values.reduceRight(
      (entries, view) => (entries.size === 0 ? view : entries.setAll(view)),
      SortedMap.empty as SortedMap<Entry>,
    )
    return this.#entries
  }

  getView(view: CatalogueView): SortedMap<Entry> {
    return this.byView.get(view) ?? SortedMap.empty
  }

  /** What the view has already stays, unless it comes anew. */
  add(view: CatalogueView, entries: readonly Entry[]): Views<Entry> {
    const added = collect(entries, (entry) =>
      entry.id === undefined ? undefined : ([entry.id, entry] as const),
    )
    return new Views(this.byView.set(view, this.getView(view).setAll(added)))
  }

  /** Takes the entry out of every view. */
  remove(id: string): Views<Entry> {
    return new Views(this.byView.mapValues((entries) => entries.delete(id)))
  }

  clear(view: CatalogueView): Views<Entry> {
    return new Views(this.byView.delete(view))
  }
}
