/*
 * Wraps the content of a page in the whole document: title, header, main part and script.
 * `siteFrame` makes its conversations and invites once, and the function it returns uses them for
 * each request. Signed-in users get tabs with counts of what is new; others get a link to log in
 * that remembers where they were going.
 */
import type { FastifyRequest } from 'fastify'
import { Invites } from '../collaboration/Invites.ts'
import { Conversations } from '../messages/Conversations.ts'
import { drawDocument } from '../pages/drawDocument.ts'
import { type Html, html } from '../pages/html.ts'
import { icon, isInApp } from '../pages/parts.ts'
import type { Frame } from '../pages/showing.ts'
import { Projects } from '../projects/Projects.ts'
import type { Database } from '../storage/Database.ts'
import { entranceTo } from './entranceTo.ts'

const tabs = [
  ['/home/creator/projects', 'Projects', 'projects'],
  ['/home/creator/messages', 'Messages', 'chat'],
  ['/home/creator/invites', 'Invites', 'mail'],
  ['/home/creator/loops', 'Loops', 'cycle'],
  ['/home/creator/settings', 'Settings', 'settings'],
] as const

/** The website around its pages: its name, and the way to the others. */
export function siteFrame(database: Database): Frame {
  const conversations = new Conversations(database)
  const invites = new Invites(database, new Projects(database))
  // The keys have to match the labels in `tabs`, since `drawTabs` looks the counts up by label.
  // Visitors get an empty record. A count of 0 draws no badge.
  const countNews = ({ session }: FastifyRequest): Readonly<Record<string, number>> =>
    session?.user
      ? { Messages: conversations.countUnread(session.user), Invites: invites.received(session.user).length }
      : {}

  // Comparing the start of the address keeps a tab marked on pages below it and with a query, such
  // as '/home/creator/settings?saved'.
  const drawTabs = (request: FastifyRequest): Html => {
    const news = countNews(request)
    return html`<nav class="tabs">${tabs.map(
      ([path, label, picture]) => html`
<a href="${path}"${request.url.startsWith(path) && html` aria-current="page"`}>${icon(picture)}${
        news[label] ? html`<b class="badge">${news[label]}</b>` : ''
      }<span>${label}</span></a>`,
    )}
</nav>`
  }

  /** Nobody loses an invite on the way in. */
  const findNext = ({ query, url }: FastifyRequest): unknown =>
    (query as { next?: unknown }).next ?? (url.startsWith('/invite/') ? url : undefined)

  // A `next` already in the query wins over the current address, so it survives going back and
  // forth between logging in and signing up.
  const drawHeader = (request: FastifyRequest): Html => {
    const isSignedIn = request.session?.user !== undefined
    return html`<header class="site">
<a class="brand" href="${isSignedIn ? tabs[0][0] : '/'}"><img src="/app/icons/icon.svg" alt="" width="28" height="28">Quavella</a>
${isSignedIn ? drawTabs(request) : html`<a class="button small" href="${entranceTo('/login', findNext(request))}">Log in</a>`}
</header>`
  }

  // The header is left out only when both hold: the page is an aside, and it is shown in the app.
  return ({ title, body, isAside, script = 'site' }, request) =>
    drawDocument(
      `${title} · Quavella`,
      html`<body>
${!(isAside && isInApp(request)) && drawHeader(request)}
<main>${body}</main>
</body>`,
      script,
    )
}
