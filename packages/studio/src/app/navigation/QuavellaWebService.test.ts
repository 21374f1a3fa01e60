/*
 * Checks when the service uses the web page that is already open and when it asks the router for a
 * new one, which paths it refuses, and when it reloads. `open` attaches a controller only if it is
 * given a path.
 */
import { Origins } from '@quavella/qapirequest/Origins'
import { expect, test, vi } from 'vitest'
import { QuavellaWebService } from './QuavellaWebService.ts'

Origins.web = 'https://www.quavella.test'

function open(path?: string) {
  const router = { go: vi.fn(), push: vi.fn() }
  const service = new QuavellaWebService({ router })
  const controller = { path, isInSight: true, load: vi.fn(), reload: vi.fn(), goBack: vi.fn() }
  if (path) service.controller = controller
  return { service, router, controller }
}

test('a page opens in the web experience that is there, or in a new one', async () => {
  const { service, controller } = open('/home/creator/projects')
  // The slash and the question mark are encoded, so the id cannot climb to another path or start a
  // query.
  await service.goToConversationInWeb('../7?')
  expect(controller.load).toHaveBeenCalledWith('/home/creator/messages/..%2F7%3F')
  const covered = open('/home/creator/projects')
  // A controller that is out of sight counts as none.
  covered.controller.isInSight = false
  for (const { service: other, router } of [open(), covered]) {
    await other.goToProjectsInWeb()
    expect(router.go).toHaveBeenCalledWith('/quavella_web', { path: '/home/creator/projects' })
  }
})

// Put straight after the origin, ".evil.test/p" would lengthen the host name. URL parsers read a
// backslash as a slash and drop tabs, so those two act like "//evil.test/p".
test.each([
  '.evil.test/p',
  '//evil.test/p',
  '/\\evil.test/p',
  '/\t/evil.test/p',
  'https://evil.test/',
  'home',
  '',
])('"%s" is no page of the website', async (path) => {
  const { service, router } = open()
  await expect(service.openPath(path)).rejects.toThrow('Not a path of the website')
  expect(router.go).not.toHaveBeenCalled()
})

test.each([
  ['/studio/song', 0],
  ['/home/creator/projects', 1],
])('%s is loaded anew %i times when something has changed', (path, times) => {
  const { service, controller } = open(path)
  service.reloadUnlessInStudio()
  expect(controller.reload).toHaveBeenCalledTimes(times)
})
