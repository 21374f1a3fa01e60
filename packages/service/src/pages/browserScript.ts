// These functions run in the browser: each is sent as it stands here and may use nothing from outside itself.

/** Colours the page as the user wants the app to be, before anything of it shows. */
export function takeOnTheme() {
  const mode = localStorage.getItem('theme_mode')
  if (mode === 'light' || mode === 'dark') document.documentElement.style.colorScheme = mode
}

/** Hands a provider's answer to the app, and closes the window that the app opened for it. */
export function returnToApp() {
  const { hash, search, origin, pathname } = location
  const { provider, ...params } = Object.fromEntries([
    ...new URLSearchParams(search),
    ...new URLSearchParams(hash.slice(1)),
  ])
  // The answer is as good as a password for a while: it stays out of the browser's history.
  history.replaceState(null, '', pathname)
  const answer = { source: 'signin', provider, params }
  if (window.opener) window.opener.postMessage(answer, origin)
  // Some providers' pages part their window from the one that opened it.
  else new BroadcastChannel('signin').postMessage(answer)
  window.close()
}

/** Goes on in the app, with the song that the address names. */
export function openSong() {
  const [, , projectId] = location.pathname.split('/')
  // The app reads from what the browser keeps with its page where it was before a reload.
  history.replaceState({ depth: 0, extra: { projectId } }, '', '/app/studio')
  location.reload()
}

/** Puts away how a phone learns to trust the studio where the studio can be reached: this one does. */
export async function noteTrust() {
  const studio = document.querySelector<HTMLAnchorElement>('.button')?.href
  const answer = await fetch(`${studio}icons/icon.svg`, { mode: 'no-cors' }).catch(() => undefined)
  if (!answer) return
  document.querySelector('p[hidden]')?.removeAttribute('hidden')
  const steps = document.querySelector('details')
  steps?.removeAttribute('open')
  steps?.parentElement?.append(steps)
}
