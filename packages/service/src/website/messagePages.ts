import { textUpTo } from '@quavella/qutils/codecs'
import type { FastifyRequest } from 'fastify'
import type { Accounts } from '../accounts/Accounts.ts'
import type { Conversation, Conversations } from '../messages/Conversations.ts'
import type { PushMessages } from '../messages/PushMessages.ts'
import { html } from '../pages/html.ts'
import { avatar, describeAge, emptyState, icon, nameOf } from '../pages/parts.ts'
import { type PageParts, showing } from '../pages/showing.ts'
import type { AttemptLimit } from '../requests/AttemptLimit.ts'
import { refuse } from '../requests/read.ts'
import { found } from '../requests/ServiceError.ts'

interface MessagePageParts extends PageParts {
  readonly accounts: Accounts
  readonly conversations: Conversations
  readonly pushMessages: PushMessages
  /** Messages of a user. */
  readonly written: AttemptLimit
}

const overview = '/home/creator/messages'

const show = showing<MessagePageParts>()

/** What people who work together write to each other. */
export const messagePages = [
  show({
    path: overview,
    show(view, { conversations }) {
      const { user } = view.request
      const list = conversations.list(user)
      const known = new Set(list.map(({ other }) => other.id))
      const others = conversations.partners(user).filter(({ id }) => !known.has(id))
      return {
        title: 'Messages',
        body: html`
<h1 class="headline-large">Messages</h1>
${
  list.length + others.length === 0 &&
  emptyState('chat', 'Nobody to write to yet', 'Here you talk to those who share a project with you.')
}
<ul class="rows">${list.map(
          ({ id, other, lastText, lastTime, isUnread }) => html`
<li${isUnread && html` class="unread"`}>${avatar(other)}<a class="what" href="${overview}/${id}">
<span class="title-medium">${nameOf(other)}</span><span class="body-small">${lastText}</span></a>
<time class="body-small subdued">${describeAge(lastTime)}</time></li>`,
        )}
</ul>
${others.length > 0 && html`<h2 class="title-large">Write to</h2>`}
<ul class="rows">${others.map(
          (other) => html`
<li>${avatar(other)}<span class="what title-medium">${nameOf(other)}</span>
${view.form(html`<button class="button small">${icon('chatNew')}Write</button>`, { name: `${other.id}` })}</li>`,
        )}
</ul>`,
      }
    },
    fields: { form: textUpTo(20) },
    submit({ form }, { user }, { accounts, conversations }) {
      const other = found(accounts.get(Number(form) || 0), 'There is no such user.')
      return `${overview}/${conversations.start(user, other).id}`
    },
  }),

  show({
    path: `${overview}/:id`,
    show(view, { conversations }) {
      const { user } = view.request
      const conversation = open(view.request, conversations)
      conversations.markRead(conversation)
      const { other } = conversation
      return {
        title: nameOf(other),
        body: html`
<header class="person">${avatar(other)}<h1 class="headline-medium">${nameOf(other)}</h1></header>
<ol class="messages">${conversations.messages(conversation).map(
          ({ authorId, text, created }) => html`
<li${authorId === user.id && html` class="own"`}><p>${text}</p><time class="label-small">${describeAge(created)}</time></li>`,
        )}
</ol>
${
  conversations.canWrite(user, other)
    ? view.form(html`<textarea name="text" rows="1" maxlength="5000" aria-label="Message" placeholder="Message" required></textarea>
<button class="button" data-theme-set="primary" aria-label="Send">${icon('send')}</button>`)
    : html`<p class="note">You can write to each other while you share a project.</p>`
}`,
      }
    },
    fields: { text: textUpTo(5000) },
    submit({ text }, request, { conversations, pushMessages, written }) {
      const { user } = request
      const conversation = open(request, conversations)
      if (text.trim() === '') refuse({ text: ['Write something first.'] })
      written.take(`${user.id}`)
      conversations.write(conversation, user, text.trim())
      pushMessages.send(conversation.other, {
        notification: { title: nameOf(user), body: text.trim().slice(0, 200) },
        data: { conversationId: `${conversation.id}` },
      })
      return `${overview}/${conversation.id}`
    },
  }),
]

const open = ({ params, user }: FastifyRequest, conversations: Conversations): Conversation =>
  conversations.open(Number((params as { id: string }).id) || 0, user)
