import { oneOf, or } from '@quavella/qutils/codecs'
import { accountCalls } from '@quavella/qv_api_client/contract/account'
import { line } from '@quavella/qv_api_client/contract/fields'
import type { FastifyReply, FastifyRequest } from 'fastify'
import type { Accounts } from '../accounts/Accounts.ts'
import { countries } from '../accounts/countries.ts'
import type { Outbox } from '../accounts/Outbox.ts'
import type { PasswordGuard } from '../accounts/PasswordGuard.ts'
import { linkLifeInWords, type PasswordResets } from '../accounts/PasswordResets.ts'
import type { Sessions } from '../accounts/Sessions.ts'
import { passwordHint, signupErrors } from '../accounts/signupRules.ts'
import type { User } from '../accounts/User.ts'
import { type Html, html } from '../pages/html.ts'
import { icon, nameOf } from '../pages/parts.ts'
import { type PageParts, showing } from '../pages/showing.ts'
import type { View } from '../pages/View.ts'
import type { AttemptLimit } from '../requests/AttemptLimit.ts'
import { localPath } from '../requests/localPath.ts'
import { read, refuse } from '../requests/read.ts'
import { found } from '../requests/ServiceError.ts'
import type { LinkedAccounts } from '../signin/LinkedAccounts.ts'
import { entranceTo } from './entranceTo.ts'

const home = '/home/creator/projects'
const settings = '/home/creator/settings'

interface AccountPageParts extends PageParts {
  readonly accounts: Accounts
  readonly sessions: Sessions
  readonly passwords: PasswordGuard
  readonly resets: PasswordResets
  readonly outbox: Outbox
  readonly links: LinkedAccounts
  /** Letters lead there, whatever address a request came to. */
  readonly findOrigin: () => string
  /** Letters to a user. */
  readonly mails: AttemptLimit
  /** Letters that somebody asks for, by their network. */
  readonly mailsFromNetwork: AttemptLimit
}

/** Tells password managers whose password it is. */
const drawUsername = ({ username }: User) =>
  html`<input name="username" value="${username}" autocomplete="username" hidden>`

const queryOf = ({ request }: View) => request.query as Readonly<Record<string, unknown>>

/** Where somebody wanted to go before they were asked who they are. */
const nextOf = (view: View): string => read(or(localPath, home), queryOf(view).next)

const show = showing<AccountPageParts>()

/** Coming in, going out, and what is known of oneself. */
export const accountPages = [
  show({
    path: '/login',
    access: 'anybody',
    show: (view) => ({
      title: 'Log in',
      body: html`
<section class="narrow">
<h1 class="headline-large">Welcome back!</h1>
${view.form(
  html`
${view.field({ name: 'email', label: 'Email or username', autocomplete: 'username' })}
${view.field({ name: 'password', label: 'Password', type: 'password', autocomplete: 'current-password' })}
<button class="button" data-theme-set="primary">Log in</button>`,
  { call: accountCalls.login.path, next: nextOf(view) },
)}
<p class="aside"><a href="/forgotpassword">Forgot your password?</a></p>
<p class="aside">New here? <a href="${entranceTo('/signup', queryOf(view).next)}">Create an account</a></p>
</section>`,
    }),
  }),

  show({
    path: '/signup',
    access: 'anybody',
    show: (view) => ({
      title: 'Sign up',
      body: html`
<section class="narrow">
<h1 class="headline-large">Create new account</h1>
${view.form(
  html`
${view.field({ name: 'email', label: 'Email', type: 'email', autocomplete: 'username' })}
${view.field({ name: 'password', label: 'Password', type: 'password', autocomplete: 'new-password', hint: passwordHint })}
${view.labelled(
  { name: 'countryCode', label: 'Country' },
  html`<select name="countryCode" autocomplete="country" required><option value="">Choose …</option>
${countries.map(({ code, name }) => html`<option value="${code}">${name}</option>`)}</select>`,
)}
${view.field({ name: 'birthDate', label: 'Date of birth', type: 'date', value: '2000-01-01', autocomplete: 'bday' })}
<div class="captcha"><img src="${accountCalls.captcha.path}" alt="Five letters and digits to repeat" width="320" height="110">
<div><button class="button small" type="button" data-captcha="picture">${icon('refresh')}Another picture</button>
<button class="button small" type="button" data-captcha="question">Without a picture</button></div></div>
${view.field({ name: 'captchaCode', label: 'Repeat the text above' })}
<button class="button" data-theme-set="primary">Sign up</button>`,
  { call: accountCalls.signup.path, next: nextOf(view) },
)}
<p class="aside">Have an account? <a href="${entranceTo('/login', queryOf(view).next)}">Log in</a></p>
<p class="aside body-small">By signing up, I agree to the <a href="/legal/terms/creator/world">terms of use</a> and the <a href="/legal/privacy/world">privacy policy</a>.</p>
</section>`,
    }),
  }),

  show({
    path: '/forgotpassword',
    access: 'anybody',
    show: (view, { outbox }) => ({
      title: 'Forgot your password?',
      isAside: true,
      body:
        'sent' in queryOf(view)
          ? html`
<section class="narrow">
<h1 class="headline-large">Look into your mail</h1>
<p>If there is an account with this address, a mail with a link is on its way. The link is good for ${linkLifeInWords}.</p>
${!outbox.hasServer && html`<p class="note">This studio has no mail server: the mail lies in the folder “outbox” of its data folder.</p>`}
</section>`
          : html`
<section class="narrow">
<h1 class="headline-large">Forgot your password?</h1>
<p>Tell us your email address, and we’ll send you a link to choose a new one.</p>
${view.form(html`
${view.field({ name: 'email', label: 'Email', type: 'email', autocomplete: 'username' })}
<button class="button" data-theme-set="primary">Send link</button>`)}
<p class="aside">Can you also come in from a learning platform, or with Google, Apple, Facebook or Microsoft? Then do that: for ten minutes, your <a href="${settings}">settings</a> take a new password without the old one.</p>
</section>`,
    }),
    fields: { email: line },
    async submit({ email }, { network }, parts) {
      const { accounts, resets, outbox, findOrigin, mails, mailsFromNetwork } = parts
      refuse(signupErrors({ email }))
      mailsFromNetwork.take(network)
      const user = accounts.find(email)
      // Everybody sees the same answer: nobody learns who has an account.
      if (user && mails.tryTake(`${user.id}`)) {
        const link = `${findOrigin()}/resetpassword?token=${resets.allow(user)}`
        outbox.write({
          to: user.email,
          subject: 'Choose a new password',
          // Without a name: a stranger may have chosen it, and say with it whatever they want.
          text: `Hello,\n\nhere you can choose a new password for Quavella:\n\n${link}\n\nThe link works once, for ${linkLifeInWords}. If you did not ask for it, you need not do anything.`,
        })
      }
      return '/forgotpassword?sent'
    },
  }),

  show({
    path: '/resetpassword',
    access: 'anybody',
    show(view, parts) {
      const user = findReset(view.request, parts)
      return {
        title: 'Choose a new password',
        body: html`
<section class="narrow">
<h1 class="headline-large">Choose a new password</h1>
<p>For the account “${user.username}”.</p>
${view.form(html`
${drawUsername(user)}
${view.field({ name: 'password', label: 'New password', type: 'password', autocomplete: 'new-password', hint: passwordHint })}
<button class="button" data-theme-set="primary">Save and log in</button>`)}
</section>`,
      }
    },
    fields: { password: line },
    async submit({ password }, request, parts, reply) {
      const user = findReset(request, parts)
      refuse(signupErrors({ password }))
      parts.resets.useUp(user)
      await changePassword(user, password, request, parts, reply)
      // Somebody else may have made the account, by a provider that never asked whose address it is.
      parts.links.unlinkAll(user)
      return home
    },
  }),

  show({
    path: settings,
    show(view, parts) {
      const { user } = view.request
      return {
        title: 'Settings',
        body: html`
<h1 class="headline-large">Settings</h1>
${'saved' in queryOf(view) && !view.refused && html`<p class="note" role="status">Saved.</p>`}
<section class="card">
<h2 class="title-large">Name</h2>
${view.form(
  html`
${view.field({ name: 'name', label: 'How others see you', value: nameOf(user), autocomplete: 'name' })}
<button class="button" data-theme-set="primary">Save name</button>`,
  { name: 'name' },
)}
</section>
<section class="card">
<h2 class="title-large">Password</h2>
<p>A new password logs you out on all other devices.</p>
${drawPasswordChange(view, parts)}
</section>
<section class="card">
<h2 class="title-large">${user.email || user.username}</h2>
${view.form(html`<button class="button">${icon('exit')}Log out</button>`, { call: accountCalls.logout.path, next: '/login' })}
</section>`,
      }
    },
    fields: {
      form: oneOf('name', 'password'),
      name: or(line, ''),
      password: or(line, ''),
      newPassword: or(line, ''),
    },
    async submit({ form, name, password, newPassword }, request, parts, reply) {
      const { site, accounts, passwords } = parts
      const { user, network } = request
      if (form === 'name') {
        if (name.trim() === '') refuse({ name: ['Enter your name.'] })
        accounts.rename(user, name)
      } else {
        const readHash = () => accounts.passwordOf(user)
        const device = site.entrance.findDevice(request, user)
        const attempt = { network, name: user.username, password, readHash, device }
        if (!hasJustComeIn(request, parts) && !(await passwords.isRight(attempt))) {
          refuse({ password: ['This is not your password.'] })
        }
        const { password: errors } = signupErrors({ password: newPassword })
        if (errors) refuse({ newPassword: errors })
        await changePassword(user, newPassword, request, parts, reply)
      }
      return `${settings}?saved`
    },
  }),
]

/** By a provider or a learning platform: whoever only holds the user's device can't do that. */
const hasJustComeIn = ({ session }: FastifyRequest, { sessions }: AccountPageParts): boolean =>
  session !== undefined && sessions.isVouchedFor(session)

/** Takes a new password from whoever shows that the account is theirs, and else says how to do that. */
function drawPasswordChange(view: View, parts: AccountPageParts): Html {
  const { request } = view
  const { user } = request
  const isProven = hasJustComeIn(request, parts)
  if (!isProven && parts.accounts.passwordOf(user) === null) {
    return html`
<p>You log in from elsewhere, and have no password here yet. To choose one, log out, come in again the same way, and return to this page within ten minutes.</p>
${user.email !== '' && html`<p>Or <a href="/forgotpassword">let us send you a link</a>.</p>`}`
  }
  return view.form(
    html`
${drawUsername(user)}
${!isProven && view.field({ name: 'password', label: 'Current password', type: 'password', autocomplete: 'current-password' })}
${view.field({ name: 'newPassword', label: 'New password', type: 'password', autocomplete: 'new-password', hint: passwordHint })}
<button class="button" data-theme-set="primary">Change password</button>
${!isProven && html`<a href="/forgotpassword">Forgot your password?</a>`}`,
    { name: 'password' },
  )
}

/** Whoever was signed in as the user is no longer, but for this visitor. */
async function changePassword(
  user: User,
  password: string,
  request: FastifyRequest,
  parts: AccountPageParts,
  reply: FastifyReply,
) {
  const { site, accounts, sessions, resets } = parts
  await accounts.setPassword(user, password)
  resets.useUp(user)
  sessions.endAll(user)
  site.entrance.signIn(request, reply, user)
}

const findReset = ({ query }: FastifyRequest, { resets }: AccountPageParts): User =>
  found(
    resets.find(read(line, (query as { token?: unknown }).token)),
    'This link has been used, or is too old.',
  )
