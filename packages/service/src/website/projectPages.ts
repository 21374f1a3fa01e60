/*
 * Builds the pages about songs: a user's list of them, a single song with its members, the step
 * that opens it in the studio, the received invites, and the page behind an invite link. An entry
 * ties a path to a `show` that fetches through the parts it is handed and returns a title and a
 * body. The two invite pages also have a `submit`, which makes the change and returns the path to
 * go to next. Ids from the path go through `idOf` before they reach a lookup. The list and the
 * song page share the play button and the download menu.
 */
import { oneOf } from '@quavella/qutils/codecs'
import { id as idField, line } from '@quavella/qv_api_client/contract/fields'
import { mixFormats } from '@quavella/qv_api_client/contract/journal'
import type { ProjectSearchSkeleton1 } from '@quavella/qv_api_client/contract/projects'
import type { FastifyRequest } from 'fastify'
import type { Invites } from '../collaboration/Invites.ts'
import { type Html, html } from '../pages/html.ts'
import { avatar, describeAge, emptyState, icon, nameOf, studioButton } from '../pages/parts.ts'
import { type PageParts, showing } from '../pages/showing.ts'
import type { Folders } from '../projects/Folders.ts'
import type { Member, Project, Projects } from '../projects/Projects.ts'
import { read } from '../requests/read.ts'
import { entranceTo } from './entranceTo.ts'

interface ProjectPageParts extends PageParts {
  readonly projects: Projects
  readonly folders: Folders
  readonly invites: Invites
}

/** Songs are told apart by colour; each keeps its own. */
const colours = [
  'simplyRed',
  'orangeSoda',
  'goldFrapp',
  'forest',
  'royalBlue',
  'oceanEyes',
  'ironWine',
  'maroon',
]
/**
 * Adds up the character codes of the id and takes the remainder by the number of colours, so
 * nothing has to be stored: 'ab' gives 97 + 98 = 195, and 195 % 8 = 3 is 'forest'. Adding,
 * removing or reordering colours therefore changes those of existing songs.
 */
const colourOf = (id: string) =>
  colours[[...id].reduce((sum, letter) => sum + letter.charCodeAt(0), 0) % colours.length]

/** Plays the song's mix, for the script of the pages. */
const playButton = (id: string, title: string): Html => html`
<button class="play" type="button" data-theme-set="${colourOf(id)}" data-play="${id}" data-title="${title}" aria-label="Play ${title}">${icon('play')}</button>`

/**
 * The menu is a `details` element, so it opens without a script. Its buttons carry only the id and
 * the format; the script of the page has to fetch the file. Nothing here knows whether there is a
 * mix yet.
 */
const downloads = (id: string, title: string): Html => html`
<details class="menu"><summary aria-label="Download ${title}">${icon('download')}</summary>
<div>${mixFormats.map((format) => html`<button type="button" data-download="${id}" data-format="${format}">${format.toUpperCase()}</button>`)}</div>
</details>`

/** A member's name, and what else tells who it is: until people choose a name, it is their user name. */
const drawMember = (member: Member, { ownerId }: Project): Html => {
  // The second line is 'Owner' or the user name, and is dropped when it would repeat the first.
  // Somebody called 'gus' without a chosen name shows 'gus' once; after choosing 'Gus G.' both are
  // there.
  const [name, more] = [nameOf(member), member.id === ownerId ? 'Owner' : member.username]
  return html`
<li>${avatar(member)}<span class="what"><span class="title-medium">${name}</span>
${more !== name && html`<span class="body-small">${more}</span>`}</span></li>`
}

/**
 * The cast only satisfies the type checker. It is `read` that holds the id to the contract's rule,
 * so a malformed one is refused before any lookup.
 */
const idOf = ({ params }: FastifyRequest): string => read(idField, (params as { id: string }).id)

const drawProject = ({ id, title, collaboratorNames, lastUpdated }: ProjectSearchSkeleton1): Html => html`
<li>${playButton(id, title)}
<a class="what" href="/studio/${id}/"><span class="title-medium">${title}</span>
<span class="body-small">${[...collaboratorNames, describeAge(lastUpdated)].join(' · ')}</span></a>
${downloads(id, title)}</li>`

const show = showing<ProjectPageParts>()

/** The songs of a user, and the ways to those of others. */
export const projectPages = [
  show({
    path: '/home/creator/projects',
    // Empty folders are dropped first, so the empty state covers both no folders and only empty
    // ones. Names of folders appear only when more than one is left to tell apart.
    show({ request }, { folders }) {
      const all = folders.overview(request.user.id).filter((folder) => folder.projects.length > 0)
      return {
        title: 'Projects',
        body: html`
<h1 class="headline-large">Projects</h1>
${
  all.length === 0
    ? html`${emptyState('projects', 'No songs yet', 'Songs that you begin in the studio show here.')}${studioButton(request)}`
    : all.map(
        (folder) => html`
${all.length > 1 && html`<h2 class="title-large">${folder.name}</h2>`}
<ul class="rows">${folder.projects.map(drawProject)}</ul>`,
      )
}`,
      }
    },
  }),

  show({
    path: '/studio/:id',
    // `open` gets the user's id as well, and comes first because it refuses those who may not see
    // the song. The whole project is kept, since `drawMember` needs its owner.
    show({ request }, { projects }) {
      const project = projects.open(idOf(request), request.user.id)
      const { id, title, updated } = project
      return {
        title,
        body: html`
<div class="song">${playButton(id, title)}
<div><h1 class="headline-large">${title}</h1><p class="subdued">Changed ${describeAge(updated)}</p></div>
${downloads(id, title)}</div>
${studioButton(request, `/studio/${id}/open`)}
<section class="card"><h2 class="title-large">Who works on it</h2>
<ul class="rows">${projects.members(project).map((member) => drawMember(member, project))}
</ul></section>`,
      }
    },
  }),

  show({
    path: '/studio/:id/open',
    // Opens the project again, because this path can be visited directly. The script named here
    // replaces the frame's usual one.
    show({ request }, { projects }) {
      const { title } = projects.open(idOf(request), request.user.id)
      return { title, body: html`<p class="subdued">“${title}” opens in the studio.</p>`, script: 'open' }
    },
  }),

  show({
    path: '/home/creator/invites',
    // Each invite gets a form named after its id, which comes back as the field `form`: invite 7
    // is answered with form '7' and the value of the pressed button.
    show(view, { invites }) {
      const received = invites.received(view.request.user)
      return {
        title: 'Invites',
        body: html`
<h1 class="headline-large">Invites</h1>
${received.length === 0 && emptyState('mail', 'No invites', 'When somebody wants to make music with you, it shows here.')}
<ul class="rows">${received.map(
          ({ id, title, inviter, created }) => html`
<li>${avatar(inviter)}<span class="what"><span class="title-medium">${title}</span>
<span class="body-small">by ${nameOf(inviter)} · ${describeAge(created)}</span></span>
${view.form(
  html`<button class="button small" name="answer" value="decline">Decline</button>
<button class="button small" data-theme-set="primary" name="answer" value="accept">Accept</button>`,
  { name: `${id}` },
)}</li>`,
        )}
</ul>`,
      }
    },
    fields: { form: line, answer: oneOf('accept', 'decline') },
    // Text that is no number turns into 0 instead of NaN. The user goes along with the id, because
    // the id comes from the browser and may belong to somebody else's invite.
    submit({ form, answer }, { user }, { invites }) {
      const id = Number(form) || 0
      if (answer === 'accept') invites.accept(id, user)
      else invites.reject(id, user)
      return answer === 'accept' ? '/home/creator/projects' : '/home/creator/invites'
    },
  }),

  show({
    path: '/invite/:id',
    access: 'anybody',
    // There may be no session here, so `session?.user` is asked instead of `request.user`. Members
    // get a link, other users a form to join, and visitors two links that carry this address
    // along, so that they come back to it.
    show(view, { projects, invites }) {
      const { session, url } = view.request
      const { id, title, owner } = invites.findByReference(idOf(view.request))
      const isMember = session?.user && projects.isMember(id, session.user.id)
      return {
        title,
        body: html`
<section class="narrow invitation">
${session?.user ? avatar(owner) : icon('people')}
<p class="subdued">${nameOf(owner)} invited you to</p>
<h1 class="headline-large">${title}</h1>
${
  isMember
    ? html`<a class="button" data-theme-set="primary" href="/studio/${id}/">Open</a>`
    : session?.user
      ? view.form(html`<button class="button" data-theme-set="primary">Join</button>`)
      : html`<p>To join, you need an account.</p>
<p class="actions"><a class="button" data-theme-set="primary" href="${entranceTo('/signup', url)}">Create an account</a>
<a class="button" href="${entranceTo('/login', url)}">Log in</a></p>`
}
</section>`,
      }
    },
    // The project is found by the reference in the path once more, and no id is taken from the
    // form.
    submit(_, request, { invites }) {
      const { id } = invites.findByReference(idOf(request))
      invites.join(id, request.user)
      return `/studio/${id}/`
    },
  }),
]
