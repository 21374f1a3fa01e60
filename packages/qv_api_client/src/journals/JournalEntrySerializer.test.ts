/*
 * Follows one entry through the serializer: to the service and back, and in from the realtime
 * channel. The entry, its single command `Rename` and a command without a marshaller are shared by
 * the tests, which vary them by copying. Stored entries go through `journalEntryDto` first, as
 * answers of the service do.
 */
import { CombinedMarshaller } from '@quavella/freedux/CombinedMarshaller'
import { JournalEntry, Originator } from '@quavella/freedux/JournalEntry'
import { journaled } from '@quavella/freedux/journaled'
import { text } from '@quavella/qutils/codecs'
import { expect, test } from 'vitest'
import { journalEntryDto } from './JournalEntryDto.ts'
import { JournalEntrySerializer } from './JournalEntrySerializer.ts'

class Rename extends journaled('Rename', { title: text }) {}

const serializer = new JournalEntrySerializer(new CombinedMarshaller([Rename.marshaller]))
/**
 * Name and number are left undefined, so `toDto` has to fill in '' and 0.
 */
const entry = new JournalEntry({
  id: 'e1',
  originator: new Originator({ userId: 7, name: 'Ada' }),
  name: undefined,
  ops: [new Rename({ title: 'Ü' })],
  sequenceNumber: undefined,
  locallyCreated: new Date(5000),
})
const unknown = [{ type: 'Fly' }]

test('an entry comes back from the service with its number and author', () => {
  const sent = serializer.toDto('p1', entry)
  expect(sent).toEqual({
    projectId: 'p1',
    sequenceNo: 0,
    opData: '[{"title":"Ü","type":"Rename"}]',
    clientUuid: 'e1',
    name: '',
    externalUserId: 7,
  })
  // What the service adds or changes: its own number in place of 0, the times and the user.
  // `externalUserId` stays in from the spread and has no member in the codec.
  const stored = {
    ...sent,
    sequenceNo: 12,
    createdAt: 5000,
    acknowledgedAt: 6000,
    user: { id: 7, firstName: 'Ada' },
  }
  const read = serializer.fromDto(journalEntryDto.read(stored))
  // The name returns as '' and not undefined, since `toDto` has already filled it in.
  expect(read).toEqual(entry.copy({ name: '', sequenceNumber: 12 }))

  // The codec accepts any list of objects, so the unknown command fails only in `fromDto`, whose
  // message gives number and commands. Text that holds no list, such as '{}', fails earlier, in
  // the codec.
  const foreign = journalEntryDto.read({ ...stored, opData: JSON.stringify(unknown) })
  expect(() => serializer.fromDto(foreign)).toThrow('Failed to parse journal entry dto 12: [{"type":"Fly"}]')
  expect(() => journalEntryDto.read({ ...stored, opData: '{}' })).toThrow(TypeError)
})

test('an entry without a known author is not sent', () => {
  expect(() => serializer.toDto('p1', entry.copy({ originator: Originator.empty }))).toThrow(
    'externalUserId must be present to serialize journal entry for saving',
  )
})

test('an entry comes over the realtime channel', () => {
  const ops = [{ type: 'Rename', title: 'Ü' }]
  // Five seconds past one o'clock at +01:00 is 00:00:05 UTC, the same moment as `new Date(5000)`.
  const locallyCreated = '1970-01-01T01:00:05+01:00'
  const originator = { userId: 7, name: 'Ada' }
  const published = { id: 'e1', originator, name: 'Rename', ops, sequenceNumber: 12, locallyCreated }
  expect(serializer.fromAblyJson(published)).toEqual(entry.copy({ name: 'Rename', sequenceNumber: 12 }))

  // The optional members are missing, and the time is a number instead of ISO text; both forms
  // give the same date.
  const bare = { id: 'e1', ops, locallyCreated: 5000 }
  expect(serializer.fromAblyJson(bare)).toEqual(entry.copy({ originator: Originator.empty }))
  // Each case spoils one member of a message that is otherwise valid: an unknown command, no list,
  // an id that is no text, an unreadable time.
  for (const wrong of [{ ops: unknown }, { ops: null }, { id: 7 }, { locallyCreated: 'soon' }]) {
    expect(() => serializer.fromAblyJson({ ...bare, ...wrong })).toThrow()
  }
})
