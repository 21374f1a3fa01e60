/*
 * Runs the experiments with the real flag SDK, secret service and user client against a test app
 * service, and checks separately how a user is described to the flag service. The tests share one
 * database, so a flag switched off there stays off for later reads.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { AppService } from '../../testing/AppService.ts'
import { UserClient } from '../user/UserClient.ts'
import { describeUser, ExperimentationService } from './ExperimentationService.ts'
import { FidelioSdk } from './FidelioSdk.ts'
import { SecretService } from './SecretService.ts'

const service = new AppService()
beforeAll(() => service.start())
afterAll(() => service.close())
afterEach(() => vi.useRealTimers())

async function openApp(query: string) {
  // The query is read while the service is constructed, so the address must be in place before
  // that.
  vi.stubGlobal('location', { search: query })
  // "?disableExperiment=yes" gives the name "disableExperimentyes"; an empty query falls back to
  // "ada".
  const client = await service.clientOf(query.replace(/\W/g, '') || 'ada')
  return new ExperimentationService({
    fidelioSdk: new FidelioSdk(client),
    secretService: new SecretService(),
    userClient: new UserClient(client),
  })
}

test('features are off until the service has said that they are on, and while experiments are', async () => {
  const experiments = await openApp('')
  const isJamOn = () => experiments.getBool('mobile-studio-jam-feature.enabled')
  expect(isJamOn()).toBe(false)
  await experiments.refresh()
  expect(isJamOn()).toBe(true)
  // Flags are kept until the next refresh, so the change shows only after that.
  service.database.run('UPDATE flags SET enabled = 0 WHERE name = ?', 'mobile-studio-jam-feature')
  await experiments.refresh()
  expect(isJamOn()).toBe(false)
  expect(experiments.getBool('mobile-studio-loop-onboarding.enabled')).toBe(true)

  // Here `refresh()` returns without asking and `getBool()` without looking at the flags, so a
  // flag that was on for the other app reads as off.
  const plain = await openApp('?disableExperiment=yes')
  await plain.refresh()
  expect(plain.getBool('mobile-studio-loop-onboarding.enabled')).toBe(false)
})

test('flags depend on who the user is', () => {
  // From noon on 1 March to 11:00 on 3 March it is 47 hours, which rounds down to 1 day since the
  // sign-up.
  vi.useFakeTimers({ now: new Date('2026-03-03T11:00:00Z') })
  const user = {
    id: 7,
    username: 'ada',
    fullName: '',
    shortName: '',
    lastName: '',
    profileIcon: '',
    educational: true,
    roles: ['quavellaper'],
    educationalAccountMembership: { account: { id: 3, name: undefined } },
    aadcRestricted: false,
    country: { code: 'SE', name: 'Sweden' },
    created: new Date('2026-03-01T12:00:00Z'),
    email: undefined,
    activated: true,
    features: [],
    locale: 'sv',
  }
  // Values are compared in the order in which `describeUser` lists its properties.
  expect(Object.values(describeUser({ user, experimentSessionId: 'x' }))).toEqual([
    '7',
    '3',
    true,
    'x',
    '2026-03-01',
    1,
    true,
    false,
    'sv',
    'SE',
    'android',
  ])
  expect(Object.values(describeUser({ user: undefined, experimentSessionId: undefined }))).toEqual([
    '',
    '',
    false,
    '',
    '',
    0,
    false,
    false,
    'en',
    '',
    'android',
  ])
})
