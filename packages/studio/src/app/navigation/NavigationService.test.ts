/*
 * Checks where somebody lands after signing in, with the real navigation, toggle, web and project
 * services around a fake router, user and project API. `arrive` turns a `Visit` into stored
 * preferences and an account, initialises the toggle, and asks for the route once. The services
 * share one storage, so a test can also look at what the decision has left behind there.
 */
import { MemoryStorage } from '@quavella/acp/testing/MemoryStorage'
import { hour } from '@quavella/qutils/durations'
import { user1 } from '@quavella/qv_api_client/users/User1'
import { expect, test, vi } from 'vitest'
import { NavigationService } from './NavigationService.ts'
import { ProjectIdPersisterService } from './ProjectIdPersisterService.ts'
import { QuavellaWebService } from './QuavellaWebService.ts'
import { StudioToggleService } from './StudioToggleService.ts'

interface Visit {
  preferences?: Record<string, string>
  educational?: boolean
  /** Hours since the account was made. */
  age?: number
  isPrimerDue?: boolean
  isProjectGone?: boolean
}

/**
 * An age of 48 hours lies beyond the one-day limit for a new sign-up, so by default an account
 * counts as an older one.
 */
async function arrive({ preferences = {}, educational = false, age = 48, ...visit }: Visit) {
  const router = { go: vi.fn(), push: vi.fn() }
  const storage = new MemoryStorage(new Map(Object.entries(preferences)))
  // A negative age puts the creation into the future.
  const user = user1.read({ educational, created: Date.now() - age * hour, profileIcon: '' })
  const userService = {
    currentUser: async () => user,
    hasFeature: async () => false,
    isNativeStudioAllowed: async () => true,
  }
  const quavellaWebService = new QuavellaWebService({ router })
  const studioToggleService = new StudioToggleService({
    preferences: storage,
    router,
    userService,
    quavellaWebService,
    authenticatedClient: { restoreSession: async () => true },
  })
  await studioToggleService.init()
  // Only whether the call succeeds matters to `read()`, so a mock that returns nothing stands for
  // a project that is there.
  const getProject1 = visit.isProjectGone ? vi.fn().mockRejectedValue(new Error('Gone')) : vi.fn()
  const service = new NavigationService({
    preferences: storage,
    router,
    userService,
    quavellaWebService,
    studioToggleService,
    projectIdPersisterService: new ProjectIdPersisterService({
      preferences: storage,
      projectApi: { getProject1 },
    }),
    pushNotificationService: { shouldShowPushPrimer: async () => visit.isPrimerDue ?? false },
  })
  return { storage, studioToggleService, target: await service.initialLoggedInRoute() }
}

/**
 * With this mark a visit is no first one, and the native studio is not switched on for it.
 */
const seen = { hasShownOptOutWelcome: 'true' }
const projects = '/home/creator/projects'

// An account of 3 hours is below 24 and skips the welcome; one of -1 hour is below it too. The
// question for notifications comes before both the welcome and the home page, but is not asked on
// the way to the web. A school account goes to the web even without the mark of an earlier visit.
// The id "a/b" is encoded as "a%2Fb", so that it stays one part of the path.
test.each<[string, Visit, location: string, path?: string]>([
  ['a first visit', {}, '/native_welcome'],
  ['a first visit right after the sign-up', { age: 3 }, '/home'],
  ['an account from the future', { age: -1 }, '/home'],
  ['a first visit with the question for notifications', { age: 3, isPrimerDue: true }, '/push_primer'],
  ['a later one in the native studio', { preferences: { ...seen, native_studio: 'true' } }, '/home'],
  [
    'a later one with the question for notifications',
    { preferences: { ...seen, native_studio: 'true' }, isPrimerDue: true },
    '/push_primer',
  ],
  ['one in the web experience', { preferences: seen }, '/quavella_web', projects],
  ['a school’s first one', { educational: true }, '/quavella_web', projects],
  [
    'one with an open project',
    { preferences: { ...seen, projectId: 'a/b' } },
    '/quavella_web',
    '/studio/a%2Fb',
  ],
  [
    'one with a project that is gone',
    { preferences: { ...seen, projectId: 'old' }, isProjectGone: true },
    '/quavella_web',
    projects,
  ],
])('%s begins in the right place', async (_, visit, location, path) => {
  const { target, studioToggleService } = await arrive(visit)
  expect(target).toEqual({ location, ...(path && { extra: { path } }) })
  // The toggle must agree with the place: a first visit to the native studio also switches it on,
  // as a side effect of asking for the route.
  expect(studioToggleService.isNativeStudio).toBe(location !== '/quavella_web')
})

test('a project that is gone is not looked for again', async () => {
  const { storage } = await arrive({ preferences: { ...seen, projectId: 'old' }, isProjectGone: true })
  // A marker is written instead of removing the key, because a missing key would make the next
  // `read()` import the id from the previous app again.
  expect(storage.texts.get('projectId')).toBe('<ABSENT>')
})
