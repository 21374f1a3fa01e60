import { HistoryState } from '@quavella/acp/history/HistoryState'
import { findSwitches } from '@quavella/acp/history/historyCommands'
import { LoadProject } from '@quavella/acp/project_management/commands/projectCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { writeProject } from '@quavella/acp/project_management/stored/writeProject'
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { RandomEdits } from '@quavella/acp/testing/RandomEdits'
import type { Project } from '@quavella/qproject/project/Project'
import { encodeJson } from '@quavella/qutils/json'
import { expect, test } from 'vitest'
import { createRandom } from '../testing/random.ts'
import { readEntry, replayJournal } from './replayJournal.ts'

const write = (project: Project) => encodeJson(writeProject(project))

test.each(Array.from({ length: 20 }, (_, index) => index + 1))(
  'whoever plays the journal, or begins at a stored project, comes to the project of its author: %s',
  async (seed) => {
    const { store, marshaller } = await createHistoryStore()
    await store.perform(new LoadProject('song'), 'persist')
    const project = () => store.rootStateStream.value.get(ProjectState).project
    const entries = () => store.rootStateStream.value.get(HistoryState).entries
    const edits = new RandomEdits(createRandom(seed))
    const starts: { stored: string | undefined; number: number }[] = [{ stored: undefined, number: 0 }]
    for (let count = 1; count <= 150; count++) {
      // An edit that cannot be done leaves nothing behind.
      await store.perform(edits.next(project(), 1), 'persist', 'Edit').catch(() => {})
      if (count % 20 === 0) starts.push({ stored: write(project()), number: entries().length })
    }

    const journal = entries().map(({ id, ops }, index) => {
      const opData = encodeJson(marshaller.marshal(ops))
      const author = { id: 1, username: '', firstName: '', lastName: '' }
      return readEntry({ clientUuid: id, name: '', opData, number: index + 1, created: 0, author })
    })
    for (const { stored, number } of starts) {
      const rest = journal.slice(number)
      const isWhole = findSwitches(rest).every((undo) => rest.some(({ id }) => id === undo.journalEntryId))
      if (!isWhole) continue
      const replayed = await replayJournal('song', stored, rest)
      expect(JSON.parse(write(replayed))).toEqual(JSON.parse(write(project())))
    }
  },
)

test('the effects of a preset without ids and name are the same for everybody, and after a snapshot', async () => {
  const author = { id: 1, username: '', firstName: '', lastName: '' }
  const entry = (number: number, ...ops: readonly object[]) =>
    readEntry({ clientUuid: `${number}`, name: '', opData: JSON.stringify(ops), number, created: 0, author })
  const preset = { v: 1, id: '', displayName: '', channelSettings: [{ name: 'chorusfx' }] }
  const track = { trackId: 't', name: '', typeCode: 't', userInitiated: true, transcriptVisible: false }
  const added = () =>
    entry(
      1,
      { type: 'AddTrack', ...track },
      { type: 'SetTrackPreset', trackId: 't', preset, bundled: false, preserveSoloMutePanVolume: true },
    )
  const effectOf = (project: Project) => project.getTrack('t')?.mixerChannelState.inserts[0]

  const before = await replayJournal('song', undefined, [added()])
  const path = `fxid.${effectOf(before)?.id}.mix`
  const turned = entry(2, { type: 'SetParam', channelId: { type: 'track', id: 't' }, path, value: 0.9 })
  const after = [
    await replayJournal('song', undefined, [added(), turned]),
    await replayJournal('song', write(before), [turned]),
  ]
  expect(after.map((project) => effectOf(project)?.params.get('mix'))).toEqual([0.9, 0.9])
})
