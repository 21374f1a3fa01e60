import { Log } from '@quavella/qlogger/Log'

/** The same result; a failure is shown to `onFailure` first. */
export const whenFailed = <Value>(
  result: Promise<Value>,
  onFailure: (error: unknown) => void,
): Promise<Value> =>
  result.catch((error) => {
    onFailure(error)
    throw error
  })

/**
 * The same result; a failure is logged first.
 * @public For work that nobody waits for.
 */
export const withErrorLogging = <Value>(result: Promise<Value>): Promise<Value> =>
  whenFailed(result, (error) => Log.error('Unhandled error', error))

/** Completes when the result does, and never fails. */
export const ignored = (result: Promise<unknown>): Promise<void> =>
  result.then(
    () => {},
    () => {},
  )
