import { filter, map, type Observable, pairwise, type Subscription, startWith } from 'rxjs'
import { Sequencer } from './Sequencer.ts'

const sequencers = new WeakMap<Observable<unknown>, Sequencer>()

/**
 * Handles the events strictly one after another, also across several listeners of one stream object.
 * A failure surfaces as an uncaught one and does not hold back the following events.
 */
export function asyncListen<Event>(
  stream: Observable<Event>,
  onData: (event: Event) => unknown,
): Subscription {
  const sequencer = sequencers.get(stream) ?? new Sequencer()
  sequencers.set(stream, sequencer)
  return stream.subscribe((event) => {
    sequencer.run(() => onData(event))
  })
}

/**
 * Handles one event at a time; of those that arrive meanwhile only the newest follows.
 * `onData` also receives the last event that was handled without a failure.
 */
export function latestAsyncListen<Event>(
  stream: Observable<Event>,
  onData: (previous: Event | undefined, current: Event) => unknown,
): Subscription {
  let handled: Event | undefined
  let pending: [Event] | undefined
  let busy = false

  const handlePending = async () => {
    busy = true
    while (pending) {
      const [event] = pending
      pending = undefined
      try {
        await onData(handled, event)
        handled = event
      } catch (error) {
        Promise.reject(error)
      }
    }
    busy = false
  }

  return stream.subscribe((event) => {
    pending = [event]
    if (!busy) handlePending()
  })
}

/** Each event with the one before it. */
export const withPrevious = <Event>(stream: Observable<Event>): Observable<[Event | undefined, Event]> =>
  stream.pipe(startWith(undefined), pairwise()) as Observable<[Event | undefined, Event]>

/** What `change` gives for each event, without the events for which it gives nothing. */
export const collect = <Event, Outcome>(
  stream: Observable<Event>,
  change: (event: Event) => Outcome | undefined,
): Observable<Outcome> =>
  stream.pipe(
    map((event) => change(event)),
    filter((outcome) => outcome !== undefined),
  )
