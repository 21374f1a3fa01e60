/*
 * Converts journal entries between the form of the store and that of the service, leaving the
 * commands to the marshaller it is given. Entries go out through `toDto` with their commands as
 * JSON text. They come in by two ways: `fromDto` takes entries already decoded by
 * `journalEntryDto`, while `fromAblyJson` takes raw JSON and checks it with `publishedEntry`
 * first.
 */
import type { CombinedMarshaller } from '@quavella/freedux/CombinedMarshaller'
import { JournalEntry, Originator } from '@quavella/freedux/JournalEntry'
import { integer, list, type MembersOf, object, optional, record, text, time } from '@quavella/qutils/codecs'
import { encodeJson, type Json } from '@quavella/qutils/json'
import type * as wire from '../contract/journal.ts'
import type { JournalEntryDto } from './JournalEntryDto.ts'

class InvalidJournalDtoException extends Error {
  override readonly name = 'InvalidJournalDtoException'
}

/**
 * Only `id`, `ops` and `locallyCreated` are required. `ops` is a list here, not JSON text as in a
 * stored entry.
 */
const publishedEntry = record({
  id: text,
  originator: optional(object),
  name: optional(text),
  ops: list(object),
  sequenceNumber: optional(integer),
  locallyCreated: time,
} satisfies MembersOf<wire.PublishedEntry>)

/** Turns the store's journal entries into those of the service, and back. */
export class JournalEntrySerializer {
  private readonly marshaller: CombinedMarshaller

  constructor(marshaller: CombinedMarshaller) {
    this.marshaller = marshaller
  }

  /** Fails for an entry whose author is not known. */
  toDto(
    projectId: string,
    { id, originator, name = '', ops, sequenceNumber = 0 }: JournalEntry,
  ): wire.NewEntry {
    const { userId } = originator
    // Compares with undefined, so a user id of 0 would not count as missing.
    if (userId === undefined) {
      throw new InvalidJournalDtoException(
        'externalUserId must be present to serialize journal entry for saving',
      )
    }
    return {
      projectId,
      sequenceNo: sequenceNumber,
      opData: encodeJson(this.marshaller.marshal(ops)),
      clientUuid: id,
      name,
      externalUserId: userId,
    }
  }

  /** Fails for a command that this app does not know. */
  fromDto({ clientUuid, user, name, opData, sequenceNo, createdAt }: JournalEntryDto): JournalEntry {
    // The author's name is made of the parts that exist: "Ada" without a last name gives "Ada "
    // and, trimmed, "Ada". Without a user the id is undefined and the name empty.
    return new JournalEntry({
      id: clientUuid,
      originator: new Originator({
        userId: user?.id,
        name: `${user?.firstName ?? ''} ${user?.lastName ?? ''}`.trim(),
      }),
      name,
      ops: this.unmarshal(sequenceNo, opData),
      sequenceNumber: sequenceNo,
      locallyCreated: createdAt,
    })
  }

  /** Reads the data of a "journal_entry" message; fails as `fromDto` does. */
  fromAblyJson(json: Json): JournalEntry {
    // The members left in `entry` are handed on under their own names, so those of
    // `publishedEntry` must match what `JournalEntry` takes. `originator` and `ops` are taken out
    // because they need converting.
    const { originator, ops, ...entry } = publishedEntry.read(json)
    return new JournalEntry({
      ...entry,
      originator: originator ? Originator.fromJson(originator) : Originator.empty,
      ops: this.marshaller.unmarshal(ops),
    })
  }

  private unmarshal(sequenceNo: number, opData: JournalEntryDto['opData']) {
    try {
      // A failure here is wrapped so that the message tells which entry and which commands were at
      // fault; the marshaller's error stays attached as `cause`.
      return this.marshaller.unmarshal(opData)
    } catch (cause) {
      throw new Error(`Failed to parse journal entry dto ${sequenceNo}: ${encodeJson(opData)}`, { cause })
    }
  }
}
