import { Project } from '@quavella/qproject/project/Project'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { ProjectRow } from './ProjectRow.tsx'

test('only rows in view ask for what they show', async () => {
  const asked = new Set<string>()
  const projectListService = {
    getKnownItemData: () => undefined,
    async fetchProjectListItemData(id: string) {
      asked.add(id)
      const project = Project.empty.copy({ id })
      return { project, mixStatus: 'ready', mixDuration: 61, coverPhotoIconUrl: undefined }
    },
  }
  const actions = { open: async () => {}, export() {}, rename() {}, delete() {} }
  const screen = await render(
    <div data-testid="list" style={{ height: 200, overflow: 'auto' }}>
      {Array.from({ length: 100 }, (_, index) => (
        <ProjectRow
          key={index}
          project={{ id: `${index}`, title: `Song ${index}`, lastUpdated: new Date() }}
          isPlaying={false}
          actions={actions}
          onTogglePlay={() => {}}
          projectListService={projectListService}
        />
      ))}
    </div>,
  )
  // The 61 seconds of each mix show as 1:01, so this counts the rows whose details have arrived:
  // three fit into the 200 pixels.
  await expect.poll(() => screen.getByText('1:01').elements().length).toBe(3)
  expect(asked).toEqual(new Set(['0', '1', '2']))
  screen.getByText('Song 99').element().scrollIntoView()
  // The set only grows, so the first three remain. Rows 3 to 96 were jumped over and must not
  // appear.
  await expect.poll(() => asked).toEqual(new Set(['0', '1', '2', '97', '98', '99']))
})
