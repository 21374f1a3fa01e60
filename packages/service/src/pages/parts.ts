import type { FastifyRequest } from 'fastify'
import type { User } from '../accounts/User.ts'
import { assetPath } from './assets.ts'
import { type Html, html } from './html.ts'

/** An icon of the app. */
export const icon = (name: string): Html =>
  html`<svg class="icon" aria-hidden="true"><use href="${assetPath('icons.svg')}#${name}"/></svg>`

export const avatar = ({ id }: Pick<User, 'id'>): Html =>
  html`<img class="avatar" src="/user-assets/avatar/${id}.svg" alt="" width="44" height="44">`

export const nameOf = ({ firstName, lastName }: Pick<User, 'firstName' | 'lastName'>): string =>
  `${firstName} ${lastName}`.trim()

const units = [
  ['year', 365 * 24 * 60],
  ['month', 30 * 24 * 60],
  ['day', 24 * 60],
  ['hour', 60],
  ['minute', 1],
] as const
const relative = new Intl.RelativeTimeFormat('en', { numeric: 'auto' })

/** "3 days ago" */
export function describeAge(time: number): string {
  const minutes = Math.floor((Date.now() - time) / 60_000)
  const [unit, length] = units.find(([, length]) => minutes >= length) ?? []
  return unit ? relative.format(-Math.floor(minutes / length), unit) : 'just now'
}

/** What stands where there is nothing yet. */
export const emptyState = (name: string, title: string, text: Html | string): Html => html`
<div class="empty">${icon(name)}<h2 class="title-large">${title}</h2><p>${text}</p></div>`

/** Whether the app itself shows the page, in a frame. */
export const isInApp = ({ headers }: FastifyRequest): boolean => headers['sec-fetch-dest'] === 'iframe'

/** The way into the app, for whoever is not there yet. */
export const studioButton = (request: FastifyRequest, path = '/app/'): Html | false =>
  !isInApp(request) &&
  html`<p class="actions"><a class="button" data-theme-set="primary" href="${path}">${icon('faders')}Open the studio</a></p>`
