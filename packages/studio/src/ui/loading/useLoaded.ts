import { useEffect, useEffectEvent, useRef, useState } from 'react'

/** What came of asking the service for something. */
export interface Loaded<Value> {
  /** The last answer. It stays while another one is on its way. */
  readonly answer: { readonly value: Value } | { readonly error: unknown } | undefined
  readonly isLoading: boolean
  /** Asks anew; done when that is answered. */
  readonly reload: () => Promise<void>
}

/** Asks once, when the screen opens. Give the screen a `key` where it can come to show something else. */
export function useLoaded<Value>(load: () => Promise<Value>): Loaded<Value> {
  const [answer, setAnswer] = useState<Loaded<Value>['answer']>()
  const [isLoading, setLoading] = useState(true)
  const lastAttempt = useRef(0)

  async function reload() {
    const attempt = ++lastAttempt.current
    setLoading(true)
    const next = await load().then(
      (value) => ({ value }),
      (error: unknown) => ({ error }),
    )
    // An answer that a later one has overtaken, or that nobody waits for any more.
    if (attempt !== lastAttempt.current) return
    setAnswer(next)
    setLoading(false)
  }

  const start = useEffectEvent(reload)
  useEffect(() => {
    void start()
    return () => {
      lastAttempt.current++
    }
  }, [])
  return { answer, isLoading, reload }
}
