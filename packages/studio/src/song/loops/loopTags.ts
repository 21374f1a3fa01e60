import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'

/** Something to filter loops by. */
export interface LoopTag {
  readonly key: string
  readonly label: string
  /** For what is no tag of the loop itself, but follows from what it is. */
  readonly matches?: (loop: Loop1, favouriteIds: ReadonlySet<string>) => boolean
}

export const favouritesTag: LoopTag = {
  key: 'favourites',
  label: 'Favourites',
  matches: ({ id }, favouriteIds) => favouriteIds.has(id),
}

/** In the order in which they are offered. */
export const loopTags: readonly LoopTag[] = [
  favouritesTag,
  { key: 'originals', label: 'Originals' },
  { key: 'beats', label: 'Beats' },
  { key: 'drums', label: 'Drums' },
  { key: 'bass', label: 'Bass' },
  { key: 'piano', label: 'Piano' },
  { key: 'guitar', label: 'Guitar' },
  { key: 'synth', label: 'Synth' },
  { key: 'sfx', label: 'SFX' },
  { key: 'hip hop', label: 'Hip Hop' },
  { key: 'rnb', label: 'RnB' },
  { key: 'pop', label: 'Pop' },
  { key: 'rock', label: 'Rock' },
  { key: 'edm', label: 'EDM' },
  { key: 'vocals', label: 'Vocals' },
  { key: 'midi', label: 'MIDI', matches: ({ type }) => type === 'midi' },
  { key: 'oneshots', label: 'One-shots', matches: ({ isOneShot }) => isOneShot },
  { key: 'new', label: 'New', matches: ({ isNew }) => isNew },
  { key: 'myloops', label: 'My loops', matches: ({ status }) => status === 'private' },
]

/** The loops that fit all of the named tags. Names that are no tags are passed over. */
export function filterByTags(
  loops: readonly Loop1[],
  tagNames: readonly string[],
  favouriteIds: ReadonlySet<string>,
): readonly Loop1[] {
  const selected = loopTags.filter(({ key }) => tagNames.includes(key))
  if (selected.length === 0) return loops
  return loops.filter((loop) =>
    selected.every(({ key, matches }) => (matches ? matches(loop, favouriteIds) : loop.tags.includes(key))),
  )
}
