// These functions run in the browser: they are sent together as they stand here, and may use only each other.

/** Sends forms to calls of the service, plays mixes and downloads them. */
export function connectPage() {
  for (const form of all<HTMLFormElement>('form[data-call]')) connectForm(form)
  suggestCountry()
  connectCaptcha()
  connectMenus()
  connectPlayer()
  all('.problem:not(:empty)')[0]?.scrollIntoView({ block: 'center' })
  leadToRefused(document)
  // A conversation is read from its end.
  all('.messages')[0]?.lastElementChild?.scrollIntoView({ block: 'end' })
}

function all<Kind extends HTMLElement>(selector: string): NodeListOf<Kind> {
  return document.querySelectorAll<Kind>(selector)
}

function say(text: string) {
  document.querySelector('.snack')?.remove()
  const snack = document.createElement('p')
  snack.className = 'snack'
  snack.setAttribute('role', 'status')
  snack.textContent = text
  document.body.append(snack)
  setTimeout(() => snack.remove(), 4000)
}

function sayUnreachable() {
  say('The service cannot be reached. Try again.')
}

function connectForm(form: HTMLFormElement) {
  form.addEventListener('submit', async (event) => {
    event.preventDefault()
    const button = event.submitter as HTMLButtonElement | null
    if (button) button.disabled = true
    await sendForm(form).catch(sayUnreachable)
    if (!button) return
    button.disabled = false
    // It has lost the focus with that.
    if (document.activeElement === document.body) button.focus()
  })
}

async function sendForm(form: HTMLFormElement) {
  const { authtoken = '', ...fields } = Object.fromEntries(new FormData(form))
  const response = await fetch(form.dataset.call ?? '', {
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
  leadToRefused(form)
}

/** What is said there may be out of sight. */
function leadToRefused(place: ParentNode) {
  place.querySelector<HTMLElement>('.field:has(.error:not(:empty)) :is(input, select, textarea)')?.focus()
}

/** Most people live in the country that their device's first language names. */
function suggestCountry() {
  const [, region] = /-([A-Z]{2})\b/.exec(navigator.language) ?? []
  const [country] = all<HTMLOptionElement>(`[name=countryCode] [value="${region}"]`)
  if (country) country.selected = true
}

/** Whoever can't see the picture gets a question in its place. */
function connectCaptcha() {
  const [picture] = all<HTMLImageElement>('.captcha img')
  const [answer] = all<HTMLInputElement>('[name=captchaCode]')
  const [label, error] = all('.captcha + .field :is(label span, .error)')
  if (!picture || !answer || !label || !error) return
  const usualLabel = label.textContent
  const show = (question?: string) => {
    picture.hidden = question !== undefined
    if (!question) picture.src = `/signup/captcha.png?cb=${Math.random()}`
    label.textContent = question ?? usualLabel
    answer.inputMode = question ? 'numeric' : 'text'
    answer.value = ''
    error.textContent = ''
    // A screen reader speaks the question with it.
    if (question) answer.focus()
  }
  const ask = async () => {
    const response = await fetch('/signup/question?language=en')
    const question = await response.json()
    if (response.ok) show(question)
    else say(question.message)
  }
  for (const button of all('[data-captcha]')) {
    button.addEventListener('click', () => {
      if (button.dataset.captcha === 'picture') show()
      else ask().catch(sayUnreachable)
    })
  }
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

function connectMenus() {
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
}

function connectPlayer() {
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
}

export const calledByPage = [
  all,
  say,
  sayUnreachable,
  connectForm,
  sendForm,
  leadToRefused,
  suggestCountry,
  connectCaptcha,
  findMix,
  connectMenus,
  connectPlayer,
]
