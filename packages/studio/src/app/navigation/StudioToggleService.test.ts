/*
 * Runs the toggle service against storage in memory, starting from a stored choice of the native
 * studio. `openToggle` builds it, and the tests vary two things: whether the session can be
 * restored, and how the request for the user ends. Each then compares the flag in memory with the
 * stored one, since the two must not drift apart.
 */
import { StorageKey } from '@quavella/acp/storage/StorageApi'
import { MemoryStorage } from '@quavella/acp/testing/MemoryStorage'
import { user1 } from '@quavella/qv_api_client/users/User1'
import { expect, test, vi } from 'vitest'
import { UserService } from '../user/UserService.ts'
import { StudioToggleService } from './StudioToggleService.ts'

/** Somebody in the native studio whom the service does not let in there, or who is offline. */
async function openToggle(isOnline: boolean, getMe1 = async () => user1.read({ profileIcon: '' })) {
  const preferences = new MemoryStorage()
  await preferences.write(new StorageKey('native_studio'), 'true')
  const goToProjectsInWeb = vi.fn(async () => {})
  const toggle = new StudioToggleService({
    preferences,
    authenticatedClient: {
      async restoreSession() {
        if (!isOnline) throw new Error('Offline')
        return true
      },
    },
    quavellaWebService: { goToProjectsInWeb },
    router: { go: vi.fn(async () => {}) },
    userService: new UserService({
      getAppSettings: async () => ({ staffEmailDomain: '@staff.test' }),
      sessionCookies: { userId: '7' },
      userClient: { getMe1 },
    }),
  })
  // Takes the stored 'true' into memory. Without it the flag would keep its initial false, and no
  // test would start in the native studio.
  await toggle.init()
  const isNative = async () => [
    toggle.isNativeStudio,
    await preferences.read(new StorageKey('native_studio')),
  ]
  return { toggle, isNative, goToProjectsInWeb }
}

test('who may not use the native studio gets to the web experience, and stays there', async () => {
  const { toggle, isNative, goToProjectsInWeb } = await openToggle(true)
  await toggle.update()
  expect(goToProjectsInWeb).toHaveBeenCalled()
  expect(await isNative()).toEqual([false, 'false'])
})

test('nobody is thrown out of the native studio because nobody knows whether they may use it', async () => {
  const { toggle, isNative, goToProjectsInWeb } = await openToggle(true, () =>
    Promise.reject(new Error('Down')),
  )
  await toggle.update()
  // `update` leaves on a plain false alone, and a failed request must not count as one.
  expect(goToProjectsInWeb).not.toHaveBeenCalled()
  expect(await isNative()).toEqual([true, 'true'])
})

test('a lost connection leaves nobody with a website that does not open', async () => {
  const { toggle, isNative } = await openToggle(false)
  // From the native studio `toggle` leaves without asking for permission. Restoring the session is
  // the first step of that, so its error comes out before the flag or the storage changes.
  await expect(toggle.toggle()).rejects.toThrow('Offline')
  expect(await isNative()).toEqual([true, 'true'])
})
