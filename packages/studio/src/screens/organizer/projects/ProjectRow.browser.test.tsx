/*
 * Renders rows in a real browser and checks when a row asks for its data, what it shows before and
 * after the answer, and what a long press does. Plain objects stand in place of the services, so
 * that a test can count the requests, hold an answer back or never give one. The expectations are
 * polled, because a row waits for a while in view before it asks.
 */
import { Project } from '@quavella/qproject/project/Project'
import { Listeners } from '@quavella/qutils/Listeners'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import type { ProjectListItemData } from '../../../song/projects/ProjectListService.ts'
import type { SongPicture } from '../../../song/projects/SongPicture.ts'
import { fingers, middleOf } from '../../../testing/fingers.ts'
import { ProjectRow } from './ProjectRow.tsx'

/**
 * Knows no picture and draws none, so a duration on the screen can come only from the item data,
 * unless a test puts in its own `get`.
 */
const pictures = { changes: new Listeners(), get: () => undefined, draw: async () => {} }
const actions = { open: async () => {}, export() {}, rename() {}, delete() {} }

test('a refresh asks anew for what a row shows, and leaves the row in its place', async () => {
  // Each request takes one away: the first answer shows as 1:01, and 1:02 can appear only if the
  // row has asked a second time.
  const durations = [61, 62]
  const projectListService = {
    getKnownItemData: () => undefined,
    fetchProjectListItemData: async () => ({
      ...{ project: Project.empty, mixStatus: 'ready', coverPhotoIconUrl: undefined },
      mixDuration: durations.shift(),
    }),
  }
  const row = (refreshes: number) => (
    <ProjectRow
      project={{ id: 'song', title: 'Song', lastUpdated: new Date() }}
      refreshes={refreshes}
      isPlaying={false}
      actions={actions}
      onTogglePlay={() => {}}
      projectListService={projectListService}
      pictures={pictures}
    />
  )
  const screen = await render(row(0))
  await expect.element(screen.getByText('1:01')).toBeInTheDocument()
  const touched = screen.getByText('Song').element()
  // The higher count gives the `ref` callback of the row a new identity, so React lets go of the
  // old one and the element is observed anew.
  await screen.rerender(row(1))
  await expect.element(screen.getByText('1:02')).toBeInTheDocument()
  // The very same element, so the row was updated and not mounted again.
  expect(screen.getByText('Song').element()).toBe(touched)
})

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
  const screen = await render(
    <div data-testid="list" style={{ height: 200, overflow: 'auto' }}>
      {Array.from({ length: 100 }, (_, index) => (
        <ProjectRow
          key={index}
          project={{ id: `${index}`, title: `Song ${index}`, lastUpdated: new Date() }}
          refreshes={0}
          isPlaying={false}
          actions={actions}
          onTogglePlay={() => {}}
          projectListService={projectListService}
          pictures={pictures}
        />
      ))}
    </div>,
  )
  // All hundred rows are mounted, but only three of them reach into the 200 pixels of the list.
  await expect.poll(() => screen.getByText('1:01').elements().length).toBe(3)
  expect(asked).toEqual(new Set(['0', '1', '2']))
  // Jumps to the end. The rows between must not turn up in the set, as they never rest in view
  // long enough to ask.
  screen.getByText('Song 99').element().scrollIntoView()
  await expect.poll(() => asked).toEqual(new Set(['0', '1', '2', '97', '98', '99']))
})

test('a long press on a row that has only just come opens its menu, not the song', async () => {
  const open = vi.fn(async () => {})
  const screen = await render(
    <ProjectRow
      project={{ id: 'song', title: 'Song', lastUpdated: new Date() }}
      refreshes={0}
      isPlaying={false}
      actions={{ ...actions, open }}
      onTogglePlay={() => {}}
      projectListService={{
        getKnownItemData: () => undefined,
        // Never settles, so the row has no item for the whole test and must open its menu without
        // one.
        fetchProjectListItemData: () => new Promise(() => {}),
      }}
      pictures={pictures}
    />,
  )
  await fingers(middleOf(screen.getByText('Song').element()))
  await expect.element(screen.getByRole('menuitem', { name: 'Rename' })).toBeInTheDocument()
  // The finger lifts only after the menu is there; that release must not count as a press that
  // opens the song.
  await fingers()
  expect(open).not.toHaveBeenCalled()
})

test('a song that was seen on this device can be heard at once, and one that is being mixed says so', async () => {
  // Settled by hand further down, so that the row can first be looked at without an answer.
  const answer = Promise.withResolvers<ProjectListItemData>()
  const seen = { duration: 61, end: 60, lanes: [] }
  const row = (picture?: SongPicture) => (
    <ProjectRow
      project={{ id: 'song', title: 'Song', lastUpdated: new Date() }}
      refreshes={0}
      isPlaying={false}
      actions={actions}
      onTogglePlay={() => {}}
      projectListService={{
        getKnownItemData: () => undefined,
        fetchProjectListItemData: () => answer.promise,
      }}
      pictures={{ ...pictures, get: () => picture }}
    />
  )
  const screen = await render(row(seen))
  // There is no item yet: the duration of the picture alone makes the song playable, and its 61
  // seconds show as 1:01.
  await expect.element(screen.getByRole('button', { name: /^Play, / })).toBeEnabled()
  expect(screen.getByText('1:01').elements()).toHaveLength(1)

  // Takes the picture away before the answer comes. That answer has no duration either, so nothing
  // is left from which a time could be shown.
  await screen.rerender(row())
  answer.resolve({
    ...{ project: Project.empty, mixStatus: 'rendering', coverPhotoIconUrl: undefined },
    mixDuration: undefined,
  })
  await expect.element(screen.getByRole('button', { name: /^The song is being mixed, / })).toBeDisabled()
  expect(screen.getByText(/\d:\d\d/).elements()).toEqual([])
})
