import { Command } from '@quavella/freedux/Command'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { AudioData } from '@quavella/qproject/content/AudioData'
import type { LoadableResource } from '@quavella/qproject/content/LoadableResource'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Transcript } from '@quavella/qproject/content/Transcript'

type Content = AudioData | NoteData | Transcript

const isContent = (value: unknown): value is Content =>
  [AudioData, NoteData, Transcript].some((kind) => value instanceof kind)

/** What is known here of the project's content goes to the service again, wherever an entry brings it in as unsent. */
export class ForgetSent extends Command {}

export const asUnsent = (resource: LoadableResource): LoadableResource =>
  isContent(resource) ? resource.copy({ serverId: undefined }) : resource

/** A numbered entry as if it had just been made, together with the content that it brings into the project. */
export const asUnsentEntry = (entry: JournalEntry): JournalEntry =>
  entry.copy({ sequenceNumber: undefined, ops: entry.ops.map(withUnsentContent) })

function withUnsentContent(command: Command<unknown>): Command<unknown> {
  const contents = Object.entries(command).filter(([, value]) => isContent(value))
  if (contents.length === 0) return command
  const unsent = contents.map(([name, content]) => [name, asUnsent(content)])
  const kind = command.constructor as new (fields: object) => Command<unknown>
  return new kind({ ...command, ...Object.fromEntries(unsent) })
}
