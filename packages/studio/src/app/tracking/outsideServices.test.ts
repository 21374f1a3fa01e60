/*
 * Checks what Analytics and BrazeService hand to a stubbed sendBeacon. With empty settings they
 * must send nothing and not even fetch the user's partner name; with a URL set, the beacons must
 * match exactly and in order.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { BrazeService } from '../push/BrazeService.ts'
import { Analytics } from './Analytics.ts'

const sent: unknown[] = []
const sendBeacon = (url: string, body: string) => sent.push([url, JSON.parse(body)])
vi.stubGlobal('navigator', { sendBeacon })
// Emptied in place, because sendBeacon goes on pushing to this same array.
afterEach(() => sent.splice(0))

test('outside services learn of people only where the settings name them, and by other names than ours', async () => {
  const getMeForPartner1 = vi.fn(async () => ({ encryptedPartnerUid: 'x9', email: 'ada@example.org' }))
  const userClient = { getMeForPartner1 }
  new Analytics({ appSettings: {} }).logEvent('app_launch')
  await new BrazeService({ appSettings: {}, userClient }).enable()
  expect([sent, getMeForPartner1.mock.calls]).toEqual([[], []])

  const analytics = new Analytics({ appSettings: { analyticsUrl: 'https://a.example' } })
  analytics.setUserProperty('quavellaUserId', 'y7')
  analytics.logEvent('login', { method: 'email' })
  // The reset comes between two events: login still carries y7, app_close must go out with no user
  // properties.
  analytics.reset()
  analytics.logEvent('app_close')
  await new BrazeService({ appSettings: { marketingUrl: 'https://m.example' }, userClient }).enable()
  expect(sent).toEqual([
    [
      'https://a.example',
      { name: 'login', parameters: { method: 'email' }, userProperties: { quavellaUserId: 'y7' } },
    ],
    ['https://a.example', { name: 'app_close', parameters: {}, userProperties: {} }],
    ['https://m.example', { userId: 'x9', email: 'ada@example.org' }],
  ])
})
