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

/** Sends forms to calls of the service, plays mixes and downloads them. */
export function connectPage() {
  const all = <Kind extends HTMLElement>(selector: string) => document.querySelectorAll<Kind>(selector)

  const say = (text: string) => {
    document.querySelector('.snack')?.remove()
    const snack = document.createElement('p')
    snack.className = 'snack'
    snack.setAttribute('role', 'status')
    snack.textContent = text
    document.body.append(snack)
    setTimeout(() => snack.remove(), 4000)
  }

  async function send(form: HTMLFormElement, call: string) {
    const { authtoken = '', ...fields } = Object.fromEntries(new FormData(form))
    const response = await fetch(call, {
      method: 'POST',
      headers: { 'X-Authtoken': String(authtoken), 'Content-Type': 'application/json' },
      body: JSON.stringify(fields),
    })
    if (response.ok) return location.assign(form.dataset.next ?? '/')
    const { message, errors = {} } = await response.json()
    for (const place of form.querySelectorAll<HTMLElement>('[data-error]')) {
      place.textContent = errors[place.dataset.error ?? '']?.[0] ?? ''
    }
    const problem = form.querySelector('.problem')
    if (problem) problem.textContent = Object.keys(errors).length > 0 ? '' : message
  }
  for (const form of all<HTMLFormElement>('form[data-call]')) {
    form.addEventListener('submit', (event) => {
      event.preventDefault()
      const button = event.submitter as HTMLButtonElement | null
      if (button) button.disabled = true
      send(form, form.dataset.call ?? '')
        .catch(() => say('The service cannot be reached. Try again.'))
        .finally(() => {
          if (button) button.disabled = false
        })
    })
  }

  // Most people live in the country that their device's first language names.
  const [, region] = /-([A-Z]{2})\b/.exec(navigator.language) ?? []
  const [country] = all<HTMLOptionElement>(`[name=countryCode] [value="${region}"]`)
  if (country) country.selected = true

  const [picture] = all<HTMLImageElement>('.captcha img')
  const [answer] = all<HTMLInputElement>('[name=captchaCode]')
  const [label, error] = all('.captcha + .field :is(label span, .error)')
  const usualLabel = label?.textContent ?? ''
  /** Whoever can't see the picture gets a question in its place. */
  function showCaptcha(question?: string) {
    if (!picture || !answer || !label || !error) return
    picture.hidden = question !== undefined
    if (!question) picture.src = `/signup/captcha.png?cb=${Math.random()}`
    label.textContent = question ?? usualLabel
    answer.inputMode = question ? 'numeric' : 'text'
    answer.value = ''
    error.textContent = ''
    // A screen reader speaks the question with it.
    if (question) answer.focus()
  }
  async function askQuestion() {
    const response = await fetch('/signup/question?language=en')
    const question = await response.json()
    if (response.ok) showCaptcha(question)
    else say(question.message)
  }
  for (const button of all('[data-captcha]')) {
    button.addEventListener('click', () => {
      if (button.dataset.captcha === 'picture') showCaptcha()
      else askQuestion().catch(() => say('The service cannot be reached. Try again.'))
    })
  }

  /** The address of a song's mix. With a slash before the question mark the app takes the file over by itself. */
  async function findMix(id: string, format: string, slash = ''): Promise<string | undefined> {
    const response = await fetch(`/download2/${id}${slash}?format=${format}`).catch(() => undefined)
    if (response?.ok) return (await response.json()).url
    const isMissing = response?.status === 404
    say(
      isMissing
        ? 'There is no mix of this song yet. One is made soon after you leave the studio.'
        : 'The mix cannot be had at the moment. Try again.',
    )
    return undefined
  }

  addEventListener('click', ({ target }) => {
    for (const menu of all('.menu[open]')) if (!menu.contains(target as Node)) menu.removeAttribute('open')
  })
  for (const button of all('[data-download]')) {
    button.addEventListener('click', async () => {
      button.closest('details')?.removeAttribute('open')
      const { download = '', format = '' } = button.dataset
      const url = await findMix(download, format, '/')
      if (url && window.parent === window) location.assign(url)
    })
  }

  const player = document.createElement('audio')
  player.controls = true
  player.className = 'player'
  let playing: HTMLElement | undefined
  let wanted: HTMLElement | undefined
  const play = () =>
    player.play().catch(({ name }: Error) => {
      // Another song took its place, or it was stopped, before it had begun.
      if (name !== 'AbortError') say('This cannot be played.')
    })
  const mark = () => {
    for (const button of all('.play')) {
      const icon = button === playing && !player.paused ? '#pause' : '#play'
      const drawing = button.querySelector('use')
      drawing?.setAttribute('href', drawing.href.baseVal.replace(/#.*/, icon))
    }
  }
  for (const event of ['play', 'pause', 'ended']) player.addEventListener(event, mark)
  for (const button of all('.play')) {
    button.addEventListener('click', async () => {
      if (button === playing) return player.paused ? play() : player.pause()
      wanted = button
      const source = button.dataset.source ?? (await findMix(button.dataset.play ?? '', 'mp3'))
      if (!source || button !== wanted) return
      playing = button
      player.src = source
      player.title = button.dataset.title ?? ''
      document.body.append(player)
      await play()
    })
  }

  // A conversation is read from its end.
  const messages = all('.messages')[0]
  messages?.lastElementChild?.scrollIntoView({ block: 'end' })
}
