import { Listeners } from '@quavella/qutils/Listeners'
import { Observable } from 'rxjs'
import { expect, onTestFinished } from 'vitest'

interface Listener {
  /** Where it was connected. */
  readonly place: string
  readonly isOver: () => boolean
}

const noted: Listener[] = []

/** Notes what begins to listen as somebody connects a session, however deep in there. */
function note(isOver: () => boolean): void {
  const { stackTraceLimit } = Error
  Error.stackTraceLimit = 50
  const lines = new Error().stack?.split('\n') ?? []
  Error.stackTraceLimit = stackTraceLimit
  const place = lines.find((line) => line.includes('.connect ('))
  // The streams of the store stay for whoever asks for them next.
  const isOfStore = lines.some((line) => line.includes('new StateStream '))
  if (place && !isOfStore) noted.push({ place: place.trim(), isOver })
}

const { subscribe } = Observable.prototype
Observable.prototype.subscribe = function (this: Observable<unknown>, ...observer: unknown[]) {
  const subscription = subscribe.apply(this, observer as [])
  note(() => subscription.closed)
  return subscription
}

const { add } = Listeners.prototype
Listeners.prototype.add = function (listener) {
  const stop = add.call(this, listener)
  let isOver = false
  note(() => isOver)
  return () => {
    isOver = true
    stop()
  }
}

const removed = new WeakSet<object>()

function follow(target: EventTarget): void {
  const { addEventListener, removeEventListener } = target
  target.addEventListener = function (type, listener, options) {
    addEventListener.call(this, type, listener, options)
    // A signal goes with whoever has made it.
    if (!listener || this instanceof AbortSignal) return
    removed.delete(listener)
    const { signal } = typeof options === 'object' ? options : {}
    note(() => signal?.aborted || removed.has(listener))
  }
  target.removeEventListener = function (type, listener, options) {
    removeEventListener.call(this, type, listener, options)
    if (listener) removed.add(listener)
  }
}

follow(EventTarget.prototype)
// The runner of the tests has given it functions of its own.
if (globalThis.window) follow(window)

/** Answers how to expect that all sessions which were connected since have ended, and listen to nothing any more. */
export function watchSessions(): () => Promise<void> {
  const start = noted.length
  const findRest = () => noted.slice(start).flatMap(({ place, isOver }) => (isOver() ? [] : [place]))
  return () => expect.poll(findRest, { timeout: 10_000 }).toEqual([])
}

/** Connects a session until the test ends, or calls what this answers. */
export function connectForTest(session: { connect(): () => void }): () => void {
  const expectEnd = watchSessions()
  const end = session.connect()
  let isConnected = true
  const disconnect = () => {
    if (isConnected) end()
    isConnected = false
  }
  onTestFinished(() => {
    disconnect()
    return expectEnd()
  })
  return disconnect
}
