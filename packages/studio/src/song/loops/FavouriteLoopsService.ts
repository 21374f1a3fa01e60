/*
 * Keeps a set of favourite loop ids in step with one user property, which holds the whole list in
 * encoded form. Refreshes and toggles pass through one sequencer, and a toggle reads the stored
 * list afresh before it writes all of it back. A change of the user id empties the set, and the
 * next refresh or toggle fills it again.
 */
import { UserState } from '@quavella/acp/user/UserState'
import type { BaseStore } from '@quavella/freedux/Store'
import { NotFoundException } from '@quavella/qapirequest/ApiException'
import { encoded, list, or, record, text } from '@quavella/qutils/codecs'
import { Sequencer } from '@quavella/qutils/Sequencer'
import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
import { BehaviorSubject, distinctUntilChanged, map } from 'rxjs'
import type { UserClient } from '../../app/user/UserClient.ts'

const propertyKey = 'favouriteLoops'
const property = encoded(record({ favouriteLoops1: or(list(record({ id: text })), []) }))

interface Needs {
  readonly audioEngineService: { readonly store: BaseStore }
  readonly userClient: Pick<UserClient, 'getUserProperty1' | 'setUserProperty1'>
}

/** The loops that the user likes, on whatever device. */
export class FavouriteLoopsService {
  /** As of the last refresh or change, in order. */
  readonly favouriteIds = new BehaviorSubject<ReadonlySet<string>>(new Set())
  private readonly needs: Needs
  /** All favourites are read and written at once: none of that may start from what was there before a change. */
  private readonly changes = new Sequencer()

  constructor(needs: Needs) {
    this.needs = needs
  }

  async init(): Promise<void> {
    this.needs.audioEngineService.store
      .stateStream(UserState)
      .pipe(
        map(({ user }) => user?.id),
        distinctUntilChanged(),
      )
      .subscribe(() => this.favouriteIds.next(new Set()))
  }

  refreshFavouriteLoops(): Promise<void> {
    return this.changes.run(() => this.refresh())
  }

  /** Keeps what other devices have changed meanwhile. */
  toggleFavouriteLoop(isFavourite: boolean, { id }: Loop1): Promise<void> {
    return this.changes.run(async () => {
      // Calls the private refresh, as the public one would queue up in the sequencer that this run
      // occupies.
      await this.refresh()
      // Taking the id out first keeps it from standing twice: with a and b stored, liking a leaves
      // [b], then gives [a, b].
      const others = [...this.favouriteIds.value].filter((other) => other !== id)
      const ids = isFavourite ? [...others, id].sort() : others
      const value = property.write({ favouriteLoops1: ids.map((favourite) => ({ id: favourite })) })
      await this.needs.userClient.setUserProperty1(propertyKey, String(value))
      // Comes after the write, so a write that fails leaves the set as it was just read.
      this.favouriteIds.next(new Set(ids))
    })
  }

  private async refresh(): Promise<void> {
    const { favouriteLoops1: favourites } = property.read(await this.fetch())
    this.favouriteIds.next(new Set(favourites.map(({ id }) => id).sort()))
  }

  private async fetch(): Promise<string> {
    try {
      return await this.needs.userClient.getUserProperty1(propertyKey)
    } catch (error) {
      // Nothing stored yet reads as no favourites.
      if (error instanceof NotFoundException) return '{}'
      throw error
    }
  }
}
