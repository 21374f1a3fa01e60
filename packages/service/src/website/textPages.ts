/*
 * Serves the pages that need no account: legal texts, the start page, and the questions that ask
 * for opinions. Fixed texts are built once when the module loads, while the start page and the
 * questions look at the request. An answer passes the limit, goes into the log and leads back to
 * the same path with `?sent`, which then thanks instead of asking. Asides made by `question` tell
 * the frame that it may leave out its header in the app.
 */
import { oneOf, or, textUpTo } from '@quavella/qutils/codecs'
import type { SizedLog } from '../appServices/SizedLog.ts'
import { type Html, html } from '../pages/html.ts'
import { isInApp } from '../pages/parts.ts'
import { type Content, type PageParts, showing } from '../pages/showing.ts'
import type { View } from '../pages/View.ts'
import type { AttemptLimit } from '../requests/AttemptLimit.ts'
import { drawTracks } from './drawTracks.ts'

/**
 * Both are shared by the pages made with `question`, so one limit counts the answers to all three
 * of them together.
 */
interface TextPageParts extends PageParts {
  /** What people think of the studio, for whoever runs it. */
  readonly opinions: SizedLog
  /** Opinions from an address. */
  readonly sent: AttemptLimit
}

/** The app has the title above the page. */
const article = (title: string, body: Html, { isTitled = true } = {}) => ({
  title,
  body: html`<article class="article">${isTitled && html`<h1 class="headline-large">${title}</h1>`}${body}</article>`,
})

const privacy = article(
  'Privacy policy',
  html`
<p>This studio keeps what it needs to work, on the machine that runs it, and sends nothing to anybody else.</p>
<h2>What it keeps</h2>
<ul>
<li>your account: email address, name, country, date of birth, and your password in a form from which nobody can read it;</li>
<li>your songs, recordings, loops, presets and messages;</li>
<li>reports of errors and of what is used in the app, in files that are limited in size.</li>
</ul>
<h2>Who sees it</h2>
<p>People with whom you share a song see that song, your name and your user name. Whoever runs this machine can see all of it but your password.</p>
<h2>Cookies</h2>
<p>Two cookies keep you logged in. Another one tells that you have been, so that nobody can lock you out. There are none for advertising.</p>`,
)

/**
 * The text is the same for each region but for its first sentence, so a change here reaches both
 * pages of terms.
 */
const terms = (region: string) =>
  article(
    'Terms of use',
    html`
<p>These terms hold for ${region}.</p>
<h2>Your music is yours</h2>
<p>What you record, play and write belongs to you, and so do songs with the instruments and loops of the studio, and their mixes. The studio stores it, and shows it to those whom you invite.</p>
<h2>The sounds of the studio</h2>
<p>Whoever passes on the sounds themselves, and not music with them, keeps to <a href="/app/licenses.txt">what their authors say</a>.</p>
<h2>What you add</h2>
<p>Add only sounds that are yours, or that you may use. Treat the people with whom you work as you want to be treated.</p>
<h2>No warranty</h2>
<p>The studio comes as it is. Export what matters to you, and keep a copy.</p>`,
  )

const update = article(
  'Get the latest version',
  html`
<p>The studio brings itself up to date whenever it is opened. Close all its windows, then open it again.</p>
<p><a class="button" data-theme-set="primary" href="/app/">Open the studio</a></p>`,
)

/**
 * Fixes the type of the parts once, so that the `submit` below can take `opinions` and `sent` from
 * them.
 */
const show = showing<TextPageParts>()

/**
 * Hands out the same content object for each request, so nothing that depends on the visitor may
 * go into it.
 */
const text = (path: string, content: Content) => show({ path, access: 'anybody', show: () => content })

/**
 * Several paths lead to this one page. It can't be made with `text`, because the link to sign up
 * depends on the session.
 */
const start = (path: string) =>
  show({
    path,
    access: 'anybody',
    // The session is optional on a page for anybody. A signed-in user doesn't see the link to
    // create an account.
    show: ({ request }) => ({
      title: 'Make music together',
      body: html`
<section class="hero">
<h1 class="display-large">Make music together!</h1>
<p class="title-large subdued">Anytime, anywhere. Record, play and mix on your phone or tablet, with friends who work on the same song at the same moment.</p>
<p class="actions"><a class="button" data-theme-set="primary" href="/app/">Open the studio</a>
${!request.session?.user && html`<a class="button" href="/signup">Create an account</a>`}</p>
</section>
${drawTracks()}`,
    }),
  })

/**
 * Builds a question and its thanks under one path. `ask` draws only the fields; the form around
 * them and the handling of the answer are the same for each question.
 */
const question = (path: string, title: string, ask: (view: View) => Html) =>
  show({
    path,
    access: 'anybody',
    // `?sent` has no value, so the test is whether the key is there, not whether it holds
    // something. The thanks keep their title in the app too; the question drops its own there.
    show(view) {
      const isSent = 'sent' in (view.request.query as object)
      const content = isSent
        ? article('Thank you!', html`<p>Your answer has been kept. You may close this page.</p>`)
        : article(title, view.form(ask(view)), { isTitled: !isInApp(view.request) })
      return { ...content, isAside: true }
    },
    fields: { stars: or(oneOf('', '1', '2', '3', '4', '5'), ''), text: textUpTo(5000) },
    // The limit comes first, so that a sender who is over it adds nothing to the log. Its result
    // isn't used, which means that it can stop this only by throwing. Stars are optional, as two
    // of the questions have none: '4' is kept as 4, while '' becomes 0 and then undefined. The
    // user id is missing for visitors.
    submit({ stars, text }, { network, session }, { opinions, sent }) {
      sent.take(network)
      opinions.add([{ page: path, userId: session?.user?.id, stars: Number(stars) || undefined, text }])
      return `${path}?sent`
    },
  })

/**
 * The limit of 5000 stands here for the browser and in `fields` for the service. Change both
 * together, or people can type what is then refused.
 */
const answer = (view: View, label: string) => html`
${view.labelled({ name: 'text', label }, html`<textarea name="text" rows="5" maxlength="5000"></textarea>`)}
<button class="button" data-theme-set="primary">Send</button>`

/** Pages that say something, and those that ask what people think. */
export const textPages = [
  text('/legal/privacy/world', privacy),
  text('/legal/terms/creator/us', terms('the United States of America')),
  text('/legal/terms/creator/world', terms('all countries but the United States of America')),
  text('/update', update),

  ...['/', '/musicmakers', '/content', '/edu'].map(start),

  question(
    '/survey/rating',
    'Please rate your experience',
    (view) => html`
<fieldset class="choices"><legend class="title-medium">How do you like the studio?</legend>
${[1, 2, 3, 4, 5].map((stars) => html`<label><input type="radio" name="stars" value="${stars}" required><span>${stars}</span></label>`)}
</fieldset>
${answer(view, 'What should be better?')}`,
  ),
  question('/survey/leave', 'Please help us improve', (view) =>
    answer(view, 'What made you leave the studio?'),
  ),
  question(
    '/community',
    'Ideas and wishes',
    (view) => html`
<p>Share ideas, wishes and troubles with whoever runs this studio.</p>
${answer(view, 'What do you want next?')}`,
  ),
]
