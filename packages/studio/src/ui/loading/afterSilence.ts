/** In milliseconds. Who has heard nothing for so long may begin anew. */
const longestSilence = 15_000

/**
 * Calls back once nothing has come for a while: no answer, and no file of the app. Only what has `about` in its address
 * counts. Answers how to stop listening.
 */
export function afterSilence(listener: () => void, about = ''): () => void {
  let timer = setTimeout(listener, longestSilence)
  const arrivals = new PerformanceObserver((news) => {
    if (!news.getEntries().some(({ name }) => name.includes(about))) return
    clearTimeout(timer)
    timer = setTimeout(listener, longestSilence)
  })
  arrivals.observe({ type: 'resource' })
  return () => {
    arrivals.disconnect()
    clearTimeout(timer)
  }
}
