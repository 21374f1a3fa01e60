/*
 * Keeps conversations between two users, and their messages, in the database. A row holds a pair
 * of ids, and reading it gives the view of one user, who sees the other. What `start` or `open`
 * answers is handed on to `messages`, `write` and `markRead`. `messages` and `markRead` don't ask
 * who is calling, so the conversation has to come from a call that did.
 */
import { type User, userColumns } from '../accounts/User.ts'
import { found, ServiceError } from '../requests/ServiceError.ts'
import type { Database } from '../storage/Database.ts'

export interface Conversation {
  readonly id: number
  readonly other: User
}

interface ConversationSummary extends Conversation {
  readonly lastText: string
  readonly lastTime: number
  /**
   * Looks at the last message alone; one that the user wrote doesn't count as unread.
   */
  readonly isUnread: boolean
}

export interface Message {
  readonly authorId: number
  readonly text: string
  readonly created: number
}

/**
 * `id` is that of the other user here, so the conversation's own needs another name.
 */
interface Row extends User {
  readonly conversationId: number
}

/** Of two users the one with the smaller id is the first. */
const selectOwn = `SELECT ${userColumns}, conversations.id AS conversationId FROM conversations
  JOIN users ON users.id = iif(first_id = ?1, second_id, first_id)`

const describe = ({ conversationId: id, ...other }: Row): Conversation => ({ id, other })

/** Messages of one conversation. */
const mostShown = 200

/** What people who work together write to each other, two by two. */
export class Conversations {
  readonly #database: Database

  constructor(database: Database) {
    this.#database = database
  }

  /** The conversation with somebody, made when there is none yet. */
  start(user: User, other: User): Conversation {
    this.#checkPartner(user, other)
    // Compared as numbers, since a plain sort goes by text and puts 10 before 9. Users 10 and 9
    // give [9, 10], whoever starts.
    const ids = [user.id, other.id].sort((one, two) => one - two) as [number, number]
    this.#database.run(
      'INSERT INTO conversations (first_id, second_id) VALUES (?, ?) ON CONFLICT DO NOTHING',
      ...ids,
    )
    // Read in either case: an insert that met an existing row has added nothing.
    const row = this.#database.get<{ id: number }>(
      'SELECT id FROM conversations WHERE first_id = ? AND second_id = ?',
      ...ids,
    )
    return { id: row?.id ?? 0, other }
  }

  /** The conversation, or a refusal when the user has no part in it. */
  open(id: number, user: User): Conversation {
    // Membership is part of the query, so somebody else's conversation is refused in the same
    // words as one that doesn't exist.
    const row = this.#database.get<Row>(
      `${selectOwn} WHERE conversations.id = ?2 AND (first_id = ?1 OR second_id = ?1)`,
      user.id,
      id,
    )
    return describe(found(row, 'There is no such conversation.'))
  }

  /** Those in which something was written, latest first. */
  list(user: User): ConversationSummary[] {
    // The join with the newest message drops conversations that have none.
    return this.#database
      .all<Row & { lastText: string; lastTime: number; isUnread: 0 | 1 }>(
        `SELECT own.*, text AS lastText, messages.created AS lastTime, NOT is_read AND author_id <> ?1 AS isUnread
          FROM (${selectOwn} WHERE first_id = ?1 OR second_id = ?1) AS own
          JOIN messages ON messages.id = (SELECT max(id) FROM messages WHERE conversation_id = conversationId)
          ORDER BY messages.id DESC`,
        user.id,
      )
      .map(({ lastText, lastTime, isUnread, ...row }) => ({
        ...describe(row),
        lastText,
        lastTime,
        isUnread: isUnread === 1,
      }))
  }

  /** The latest ones, oldest first. */
  messages({ id }: Conversation): Message[] {
    // Counted from the newest end and then turned round: of 250 messages the first 50 are left
    // out.
    return this.#database
      .all<Message>(
        `SELECT author_id AS authorId, text, created FROM messages WHERE conversation_id = ?
          ORDER BY id DESC LIMIT ?`,
        id,
        mostShown,
      )
      .reverse()
  }

  write({ id, other }: Conversation, author: User, text: string) {
    // Asked for each message, since the two may have stopped sharing a project after the
    // conversation began.
    this.#checkPartner(author, other)
    this.#database.run(
      'INSERT INTO messages (conversation_id, author_id, text, created) VALUES (?, ?, ?, ?)',
      id,
      author.id,
      text,
      Date.now(),
    )
  }

  /**
   * Touches only what the other one wrote; the user's own messages are marked from the partner's
   * side.
   */
  markRead({ id, other }: Conversation) {
    this.#database.run(
      'UPDATE messages SET is_read = 1 WHERE conversation_id = ? AND author_id = ? AND is_read = 0',
      id,
      other.id,
    )
  }

  /** Conversations, not messages. */
  countUnread({ id }: User): number {
    // Five unread messages in one conversation count as one.
    const row = this.#database.get<{ count: number }>(
      `SELECT count(*) AS count FROM conversations
        WHERE (first_id = ?1 OR second_id = ?1) AND EXISTS (
          SELECT 1 FROM messages WHERE conversation_id = conversations.id AND is_read = 0 AND author_id <> ?1)`,
      id,
    )
    return row?.count ?? 0
  }

  /** Those who share a project with the user. */
  partners({ id }: User): User[] {
    // DISTINCT is needed because two common projects would give the same person twice.
    return this.#database.all<User>(
      `SELECT DISTINCT ${userColumns} FROM members AS mine JOIN members AS theirs USING (project_id)
        JOIN users ON users.id = theirs.user_id
        WHERE mine.user_id = ?1 AND theirs.user_id <> ?1 ORDER BY users.first_name, users.last_name`,
      id,
    )
  }

  canWrite(user: User, other: User): boolean {
    return this.partners(user).some(({ id }) => id === other.id)
  }

  /**
   * Refuses writing to oneself too, as `partners` leaves the user out.
   */
  #checkPartner(user: User, other: User) {
    if (this.canWrite(user, other)) return
    throw new ServiceError('AccessDeniedException', 'You can write to people who share a project with you.')
  }
}
