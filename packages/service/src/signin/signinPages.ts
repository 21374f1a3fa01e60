/*
 * Draws the forms of a provider's page: consent for a remembered account, signing in with a
 * password, and making a new account. Their buttons share the field name 'action', and the pressed
 * one's value decides what the route does with the other fields. The values and field names must
 * therefore match those that the route reads.
 */
import type { SigninProvider } from '@quavella/qv_api_client/contract/fields'
import { passwordHint } from '../accounts/signupRules.ts'
import { type Html, html } from '../pages/html.ts'
import type { View } from '../pages/View.ts'
import type { ProviderAccount } from './SigninProviders.ts'

export const providerNames: Readonly<Record<SigninProvider, string>> = {
  googleplus: 'Google',
  apple: 'Apple',
  facebook: 'Facebook',
  microsoft: 'Microsoft',
}

/** What a click on a button does. */
type SigninAction = 'continue' | 'forget' | 'cancel' | 'sign in' | 'create'

/**
 * Buttons that need no fields skip the browser's checks, so that an empty or faulty address can't
 * hold up a cancel.
 */
const button = (action: SigninAction, label: string, isPrimary = false): Html =>
  html`<button class="button" name="action" value="${action}"${isPrimary && html` data-theme-set="primary"`}${action !== 'sign in' && action !== 'create' && html` formnovalidate`}>${label}</button>`

const email = { name: 'email', label: 'Email', type: 'email', autocomplete: 'username' } as const
const password = { name: 'password', label: 'Password', type: 'password' } as const

export const drawConsent = (view: View, { provider, name, email }: ProviderAccount): Html =>
  view.form(html`
<p>Quavella Studio asks ${providerNames[provider]} for your name and your email address.</p>
<p class="person"><strong class="title-large">${name}</strong><br>${email}</p>
${button('continue', 'Continue', true)}
${button('forget', 'Use another account')}
${button('cancel', 'Cancel')}`)

/**
 * The main button comes before Cancel because Enter in a field presses the first submit button of
 * a form. The link adds new=1 to the present address, which keeps the app's own parameters and
 * makes the route draw the other form.
 */
export const drawSignIn = (view: View, provider: SigninProvider): Html => html`
${drawWarning(provider)}
${view.form(html`
${view.field(email)}
${view.field({ ...password, autocomplete: 'current-password' })}
${button('sign in', 'Sign in', true)}
${button('cancel', 'Cancel')}`)}
<p class="aside">No account here yet? <a href="${view.request.url}&amp;new=1">Create one</a></p>`

export const drawNewAccount = (view: View, provider: SigninProvider): Html => html`
${drawWarning(provider)}
${view.form(html`
${view.field({ name: 'name', label: 'Name', autocomplete: 'name' })}
${view.field(email)}
${view.field({ ...password, autocomplete: 'new-password', hint: passwordHint })}
${button('create', 'Create account', true)}
${button('cancel', 'Cancel')}`)}`

const drawWarning = (provider: SigninProvider): Html => html`
<p class="note">This page stands in for ${providerNames[provider]}. Its accounts live on this studio’s own service and nowhere else: <strong>don’t use your real ${providerNames[provider]} password.</strong></p>`
