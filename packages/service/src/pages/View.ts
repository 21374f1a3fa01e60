import type { FastifyReply, FastifyRequest } from 'fastify'
import type { Entrance } from '../accounts/Entrance.ts'
import { authTokenOf } from '../accounts/Sessions.ts'
import type { FieldErrors } from '../requests/ServiceError.ts'
import { type Html, html } from './html.ts'

/** A form that came back with something wrong. */
export interface Refused {
  readonly fields: Readonly<Record<string, unknown>>
  readonly message: string
  readonly errors: FieldErrors
}

interface Form {
  /** Tells it from the other forms of the page; sent as "form". */
  readonly name?: string
  /** A call of the service that takes the form; without one it comes back to its own page. */
  readonly call?: string
  /** The page that follows such a call. */
  readonly next?: string
  readonly hasFiles?: boolean
}

interface Field {
  readonly name: string
  readonly label: string
  readonly type?: 'text' | 'email' | 'password' | 'date' | 'number'
  readonly autocomplete?: string
  readonly value?: string
  readonly hint?: string
}

/** What a page is drawn with: who looks at it, and what became of the form that they sent. */
export class View {
  readonly request: FastifyRequest
  readonly refused: Refused | undefined
  readonly #reply: FastifyReply
  readonly #entrance: Entrance
  #token: string | undefined

  constructor(request: FastifyRequest, reply: FastifyReply, entrance: Entrance, refused?: Refused) {
    this.request = request
    this.#reply = reply
    this.#entrance = entrance
    this.refused = refused
  }

  /** A form that only this page can send. */
  form(body: Html, { name, call, next, hasFiles }: Form = {}): Html {
    this.#token ??= authTokenOf(this.#entrance.welcome(this.request, this.#reply))
    return html`<form method="post" class="form"${hasFiles === true && html` enctype="multipart/form-data"`}${call !== undefined && html` data-call="${call}"`}${next !== undefined && html` data-next="${next}"`}>
<input type="hidden" name="authtoken" value="${this.#token}">
${name !== undefined && html`<input type="hidden" name="form" value="${name}">`}
<p class="problem" role="alert">${this.refused?.fields.form === name && this.#problem}</p>
${body}
</form>`
  }

  /** Errors of fields stand beside them. */
  get #problem(): string {
    const { message = '', errors = {} } = this.refused ?? {}
    return Object.keys(errors).length > 0 ? '' : message
  }

  /** A control with its name, its hint, and what was wrong with it. */
  labelled({ name, label, hint }: Pick<Field, 'name' | 'label' | 'hint'>, control: Html): Html {
    const error = this.refused?.errors[name]?.[0]
    return html`<div class="field"><label><span class="title-medium">${label}</span>${control}</label>
${hint !== undefined && html`<span class="hint body-small">${hint}</span>`}
<span class="error body-small" role="alert" data-error="${name}">${error}</span></div>`
  }

  field({ name, label, type = 'text', autocomplete = 'off', value = '', hint }: Field): Html {
    const sent = type === 'password' ? undefined : this.refused?.fields[name]
    const shown = typeof sent === 'string' ? sent : value
    const input = html`<input name="${name}" type="${type}" value="${shown}" autocomplete="${autocomplete}" required>`
    return this.labelled({ name, label, ...(hint !== undefined && { hint }) }, input)
  }
}
