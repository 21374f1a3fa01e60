import { StorageKey } from '@quavella/acp/storage/StorageApi'
import { MemoryStorage } from '@quavella/acp/testing/MemoryStorage'
import { expect, test, vi } from 'vitest'
import { StudioToggleService } from './StudioToggleService.ts'

/** Somebody in the native studio whom the service does not know as one of its users, or who is offline. */
async function openToggle(isOnline: boolean) {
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
    userService: { hasFeature: async () => false, isNativeStudioAllowed: async () => false },
  })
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

test('a lost connection throws nobody out of the native studio', async () => {
  const { toggle, isNative } = await openToggle(false)
  await expect(toggle.update()).rejects.toThrow('Offline')
  expect(await isNative()).toEqual([true, 'true'])
})
