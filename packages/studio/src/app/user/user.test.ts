/*
 * Tests what UserService concludes from the answers of a fake getMe1, and how
 * LoginLogoutHookService deals with a service that fails. openUserService hands back the cookies
 * object that the service reads, so a test can change who is signed in while the service lives.
 * listen makes every service a proxy that notes finished calls as strings in told, which lets the
 * tests compare order and arguments.
 */
import { type User1, user1 } from '@quavella/qv_api_client/users/User1'
import { expect, test, vi } from 'vitest'
import { LoginLogoutHookService } from '../authentication/LoginLogoutHookService.ts'
import { UserService } from './UserService.ts'

function openUserService(getMe1: () => Promise<User1 | undefined>) {
  const sessionCookies: { userId: string | undefined } = { userId: '7' }
  const getAppSettings = async () => ({ staffEmailDomain: '@staff.test' })
  const service = new UserService({ getAppSettings, sessionCookies, userClient: { getMe1 } })
  return { service, sessionCookies }
}

const staff = { email: 'ada@staff.test', activated: true }

test.each<[string, object | undefined, isNativeStudioAllowed: boolean, isQuavellaUser: boolean]>([
  ['the feature', { features: ['allowNativeStudio'] }, true, false],
  ['other features', { features: ['forceNativeStudio'] }, false, false],
  ['no features', { features: null, email: 'ada@staff.tests' }, false, false],
  ['an address of ours', staff, true, true],
  ['an address of ours that is not confirmed', { ...staff, activated: false }, false, false],
  ['a shorter address', { ...staff, email: 'f.test' }, false, false],
  ['no account', undefined, false, false],
])('%s opens the native studio or not', async (_, fields, isAllowed, isStaff) => {
  const { service } = openUserService(async () => fields && user1.read({ profileIcon: '', ...fields }))
  expect([await service.isNativeStudioAllowed(), await service.isQuavellaUser()]).toEqual([
    isAllowed,
    isStaff,
  ])
})

test('the service is asked once for each user who signs in, and again when it did not know', async () => {
  const ada = user1.read({ profileIcon: '', features: ['jam'] })
  const getMe1 = vi.fn<() => Promise<User1 | undefined>>(async () => ada)
  const { service, sessionCookies } = openUserService(getMe1)
  // The first call fails, the second finds nobody, and from the third on the default answers with
  // ada.
  getMe1.mockRejectedValueOnce(new Error('Down')).mockResolvedValueOnce(undefined)
  await expect(Promise.all([service.currentUser(), service.hasFeature('jam')])).rejects.toThrow('Down')
  expect(await service.currentUser()).toBe(undefined)
  expect(await Promise.all([service.currentUser(), service.hasFeature('jam')])).toEqual([ada, true])
  expect(await service.currentUser()).toBe(ada)
  // Call 1 is shared by the two that fail together, call 2 finds nobody and is forgotten too, and
  // call 3 serves the next pair as well as the question after it.
  expect(getMe1).toHaveBeenCalledTimes(3)

  sessionCookies.userId = undefined
  expect([await service.currentUser(), await service.hasFeature('jam')]).toEqual([undefined, false])
  expect(getMe1).toHaveBeenCalledTimes(3)
  sessionCookies.userId = '7'
  // The questions asked while signed out dropped what was known, so even the same id 7 takes a
  // fourth call.
  expect(await service.hasFeature('jam')).toBe(true)
  expect(getMe1).toHaveBeenCalledTimes(4)
})

/** Services that note what they are told. Those named fail. */
function listen(...failing: string[]) {
  const told: string[] = []
  const serviceNamed = (service: string) =>
    new Proxy(
      {},
      {
        get: (_, name) => async (argument?: unknown) => {
          const call = `${service}.${String(name)}`
          // Thrown before anything is noted, so a failing call is missing from told.
          if (failing.includes(call)) throw new Error(call)
          // A call is noted when it ends, one timer later, not when it starts. A hook that did not
          // wait for it would show: the log-out below would fail before the reset was noted.
          await new Promise((resolve) => setTimeout(resolve))
          told.push(argument === undefined ? call : `${call} ${argument}`)
          // Longer than the 36 characters that the login test expects the Sentry service to get.
          return { encryptedPartnerUid: 'x'.repeat(40) }
        },
      },
    )
  const services = new Proxy({}, { get: (_, name) => serviceNamed(String(name)) })
  return { told, hooks: new LoginLogoutHookService(services as never) }
}

test('all services hear who has signed in, also when one of them fails', async () => {
  const { told, hooks } = listen('pushNotificationService.enable')
  await expect(hooks.onLogin()).rejects.toThrow('pushNotificationService.enable')
  expect(told[0]).toBe('studioToggleService.update')
  // Sorted, because only the toggle update has a fixed place, before all the others.
  expect(told.slice(1).toSorted()).toEqual([
    'appIconBadgeService.update',
    'brazeService.enable',
    'experimentationService.refresh',
    'userClient.getMeForPartner1 ga4',
  ])
  // Not among the calls above, as it is noted only after onLogin has already failed; hence the
  // poll.
  await expect.poll(() => told).toContain(`sentryService.setUserIdentifier ${'x'.repeat(36)}`)
})

test('the first service that does not forget its user ends the log-out', async () => {
  const { told, hooks } = listen('projectIdPersisterService.clear')
  await expect(hooks.onLogout()).rejects.toThrow('projectIdPersisterService.clear')
  expect(told).toEqual(['appIconBadgeService.reset'])
})
