/*
 * Puts plain objects in place of the global navigator, to play a browser with badges and one
 * without. Permission is granted and two conversations are unread in both cases, so the navigator
 * alone decides the outcome.
 */
import { expect, test, vi } from 'vitest'
import { AppIconBadgeService } from './AppIconBadgeService.ts'

function openBadge() {
  const reportException = vi.fn()
  const badge = new AppIconBadgeService({
    conversationClient: { getStatus1: async () => ({ numUnread: 2 }) },
    errorReportingService: { reportException },
    pushNotificationService: {
      isNotificationPermissionAuthorized: async () => true,
      subscribe: () => () => {},
    },
  })
  return { badge, reportException }
}

test('a browser without badges lets people in and out all the same', async () => {
  vi.stubGlobal('navigator', {})
  const { badge, reportException } = openBadge()
  await badge.update()
  await badge.reset()
  // `update` reports its errors instead of throwing them, so only a silent reporter proves that no
  // missing method was called.
  expect(reportException).not.toHaveBeenCalled()
})

test('the icon shows how much is unread', async () => {
  const [setAppBadge, clearAppBadge] = [vi.fn(), vi.fn()]
  vi.stubGlobal('navigator', { setAppBadge, clearAppBadge })
  const { badge } = openBadge()
  await badge.update()
  expect(setAppBadge).toHaveBeenCalledWith(2)
  await badge.reset()
  expect(clearAppBadge).toHaveBeenCalled()
})
