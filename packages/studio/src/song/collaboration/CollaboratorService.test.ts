/*
 * Checks that collaborators fetched for one song don't turn up in another song that was opened
 * while the request ran. It uses the service that AppService starts once for the file and a
 * history store whose only added slice is the one for collaborators.
 */
import { SetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { Project } from '@quavella/qproject/project/Project'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { AppService } from '../../testing/AppService.ts'
import { ProjectClient } from '../projects/ProjectClient.ts'
import { CollaboratorService } from './CollaboratorService.ts'
import { CollaboratorSlice, CollaboratorState } from './CollaboratorState.ts'

const service = new AppService()
beforeAll(() => service.start())
afterAll(() => service.close())

test('an answer for one song is not shown in another that was opened meanwhile', async () => {
  const httpClient = await service.clientOf('ada')
  const { store } = await createHistoryStore(new CollaboratorSlice())
  const collaboratorService = new CollaboratorService({ audioEngineService: { store }, httpClient })
  const id = await new ProjectClient(httpClient).createLiveCollaborationProject1('Duet')
  const song = Project.empty.copy({ id, version: 1 })
  const names = () => store.get(CollaboratorState).collaborators.map(({ user }) => user?.username)

  // Deliberately not awaited: the open project has to change while the answer is still on its way.
  const late = collaboratorService.refreshCollaborators(song)
  await store.perform(new SetProject(Project.empty.copy({ id: 'other', version: 1 })))
  await late
  expect(names()).toEqual([])
  // Same song, now open: this shows that the list above stayed empty because of the other project
  // and not because the service had nobody to name.
  await store.perform(new SetProject(song))
  await collaboratorService.refreshCollaborators(song)
  expect(names()).toEqual(['ada'])
})
