/*
 * Holds the usable loops of the catalogue in browsing order and filters them on demand. A changed
 * catalogue flows from the store through order into loops, and search reads the latest value
 * there. It therefore answers at once, but finds nothing until init has run and a first ordering
 * is done.
 */
import { LoopsState } from '@quavella/acp/loops/LoopsState'
import type { BaseStore } from '@quavella/freedux/Store'
import type { SortedMap } from '@quavella/qutils/SortedMap'
import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
import { BehaviorSubject, distinctUntilChanged, filter, map, switchMap } from 'rxjs'
import type { ErrorReportingService } from '../../app/error_reporting/ErrorReportingService.ts'
import { ErrorClass } from '../../ui/error_reporting/ErrorClass.ts'
import { filterListByString } from '../../ui/lists/filterListByString.ts'
import type { FavouriteLoopsService } from './FavouriteLoopsService.ts'
import type { LoopOrderClient } from './LoopOrderClient.ts'
import { filterByTags } from './loopTags.ts'

interface Needs {
  readonly audioEngineService: { readonly store: BaseStore }
  readonly errorReportingService: Pick<ErrorReportingService, 'reportException'>
  readonly favouriteLoopsService: Pick<FavouriteLoopsService, 'favouriteIds'>
  readonly loopOrderClient: Pick<LoopOrderClient, 'list'>
}

/** Finds loops of the catalogue, in the order in which they are best browsed. */
export class LoopSearchService {
  /** Every loop that one can use. Empty until the catalogue is here. */
  readonly loops = new BehaviorSubject<readonly Loop1[]>([])
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
  }

  /**
   * An empty catalogue is passed over. When a newer catalogue comes, switchMap drops the ordering
   * still under way, so a late answer cannot put back an older list.
   */
  async init(): Promise<void> {
    this.needs.audioEngineService.store
      .stateStream(LoopsState)
      .pipe(
        map(({ loops }) => loops),
        filter(({ size }) => size > 0),
        distinctUntilChanged(),
        switchMap((loops) => this.order(loops)),
      )
      .subscribe(this.loops)
  }

  /** Every word of the query stands in the name or the tags, as a part of a word at least. */
  search(query: string, selectedTagNames: readonly string[]): readonly Loop1[] {
    const found = filterListByString(this.loops.value, query, ({ name, tags }) => [name, ...tags].join(' '))
    return filterByTags(found, selectedTagNames, this.needs.favouriteLoopsService.favouriteIds.value)
  }

  private async order(loops: SortedMap<Loop1>): Promise<readonly Loop1[]> {
    const present = loops.values.filter(({ status }) => status !== 'deleted')
    try {
      const places = await this.needs.loopOrderClient.list()
      // With places 0 and 1 given, a loop without a place gets 2 and goes behind them. The sort is
      // stable, so such loops keep their catalogue order among themselves.
      const placeOf = ({ id }: Loop1) => places.get(id) ?? places.size
      return present.toSorted((a, b) => placeOf(a) - placeOf(b))
    } catch (error) {
      // A missing network is no cause for a report. Whatever the error, it ends here: if it got
      // out, it would end the stream in init, and later catalogues would no longer arrive.
      if (ErrorClass.fromError(error) !== ErrorClass.noNetwork) {
        this.needs.errorReportingService.reportException(error, 'Failed to order loops')
      }
      return present
    }
  }
}
