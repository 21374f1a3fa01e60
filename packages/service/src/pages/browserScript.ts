// These functions run in the browser: each is sent as it stands here and may use nothing from outside itself.

/** Hands a provider's answer to the page that opened this window. */
export function returnToOpener() {
  const { hash, search, origin, pathname } = location
  const { provider, ...params } = Object.fromEntries([
    ...new URLSearchParams(search),
    ...new URLSearchParams(hash.slice(1)),
  ])
  // The answer is as good as a password for a while: it stays out of the browser's history.
  history.replaceState(null, '', pathname)
  if (!window.opener) return
  window.opener.postMessage({ source: 'signin', provider, params }, origin)
  window.close()
}
