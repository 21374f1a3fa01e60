/*
 * Leads one returning visitor through the screens around the studio: invitations, folders, quick
 * recording, players, and the way to the other app. enterAgain prepares the account through the
 * service and the database before the page loads anything, and the steps then rely on what it left
 * there, such as the folder "Rough ideas". Most steps start on the screen where the one before
 * ended; those made by fromHome start afresh from the list.
 */
import { collaborationCalls } from '@quavella/qv_api_client/contract/collaboration'
import { folderCalls } from '@quavella/qv_api_client/contract/projects'
import { FirstSong } from '@quavella/service/FirstSong'
import { afterAll, beforeAll, test } from 'vitest'
import { expectNoBarriers } from './testing/expectNoBarriers.ts'
import { WholeApp } from './testing/WholeApp.ts'

let app: WholeApp
beforeAll(async () => {
  app = await WholeApp.start({ leadsNewcomers: false })
})
afterAll(() => app.close())

/** Somebody who knew the app that was there before, with a folder and an invitation. */
async function enterAgain(name: string) {
  const [friend, visitor] = [await app.studio.signIn(`${name}-friend`), await app.studio.signIn(name)]
  // Both get a song. The friend's is the one that the invitation below is for, as it comes first
  // in the friend's list.
  for (const { user } of [friend, visitor]) new FirstSong(app.studio.database, app.studio.folder).give(user)
  const [{ projects }] = (await friend.get(folderCalls.searchSkeleton.path)).json()
  const invite = { id: projects[0].id, recipients: JSON.stringify([visitor.user.username]), roles: '' }
  await friend.post(collaborationCalls.inviteGroup.path, invite)
  await visitor.post(folderCalls.create.path, { name: 'Rough ideas' })
  // Has to happen before the page opens, so that the app meets an old account from its first
  // request on.
  app.studio.database.run('UPDATE users SET created = 1 WHERE id = ?', visitor.user.id)
  // The new phone takes over the session of the visitor and needs no login. It stays blank until
  // the first step goes to the app.
  return app.takePhone('about:blank', { storageState: app.memoryOf(visitor) })
}

test('nobody is shut out of what leads to songs, plays them and gives them away', async () => {
  const page = await enterAgain('ben')
  // A plain string also matches as part of a longer name, and the first match is taken.
  const press = (name: string | RegExp) => page.getByRole('button', { name }).first().press('Enter')
  const leave = () => page.keyboard.press('Escape')
  /** Presses one after the other, from the list of songs. */
  const fromHome =
    (...names: readonly (string | RegExp)[]) =>
    async () => {
      // Going to the list by address works from whatever screen the step before left, so no step
      // has to tidy up.
      await page.goto('home')
      for (const name of names) await press(name)
    }
  await expectNoBarriers(page, [
    ['notifications', () => page.goto(''), 'Not now'],
    ['welcome', () => press('Not now'), 'A brand new'],
    ['list', () => press('Get started'), 'Rough ideas'],
    ['invitation', () => press(/^Invite:/), 'Decline'],
    ['folder', () => leave().then(() => press(/^Folder:/)), 'Start creating'],
    ['invites', () => page.goto('invites'), 'Paper Boats'],
    ['quick recording', fromHome('Quick recording'), 'Stop recording'],
    ['its name', () => press('Stop recording'), 'Re-record'],
    [
      'export',
      async () => {
        // Else the list would offer it again.
        await press('Delete')
        // Back in the list, this is the menu of the first song there, so the export starts without
        // opening the studio.
        await press(/^Project menu/)
        await page.getByRole('menuitem', { name: 'Export' }).press('Enter')
      },
      'MP3',
    ],
    ['small player', () => leave().then(() => press(/^Play/)), 'Paper Boats'],
    ['player', () => press(/^Paper Boats/), 'Open project'],
    ['voice', fromHome('New', 'Voice'), 'Vocal Tuner'],
    ['beat maker', fromHome('New', 'Drums', 'Beat maker'), 'Night Shift'],
    ['other app', fromHome('Settings', 'Learn more'), 'Leave'],
    ['survey', fromHome('Switch back'), 'Please help us improve'],
    ['website', () => press('Go back'), 'Try now'],
    ['opt-in', () => press('Try now'), 'Join'],
  ])
})
