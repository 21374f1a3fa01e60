/*
 * Exercises the device services in a real browser and replaces only what would depend on the user
 * or the system. The microphone and the wake lock are really opened behind spies, so the tests can
 * see that they are let go. Share methods are assigned to navigator and outlast restoreAllMocks,
 * so a later test has to set its own.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { DeviceService } from './DeviceService.ts'
import { PermissionService } from './PermissionService.ts'
import { ShareService } from './ShareService.ts'
import { WakelockService } from './WakelockService.ts'

afterEach(() => vi.restoreAllMocks())

test('reports name the browser and the system', async () => {
  const device = new DeviceService()
  expect(await device.deviceInfo()).toMatch(/Chrom.* \d+\..*(Linux|macOS|Windows|Android)/)
  expect(device.appVersion).toMatch(/^\d+\.\d+\.\d+$/)
})

test('a microphone that the user allows is asked for and let go', async () => {
  const state = vi.spyOn(navigator.permissions, 'query')
  state.mockResolvedValue({ state: 'prompt' } as PermissionStatus)
  // A spy without an implementation passes calls on, so this yields a real stream whose tracks can
  // be checked.
  const getUserMedia = vi.spyOn(navigator.mediaDevices, 'getUserMedia')
  const permissions = new PermissionService()
  expect(await permissions.requestMicrophonePermission()).toBe(true)
  const stream = await getUserMedia.mock.results[0]?.value
  expect(stream.getTracks().map(({ readyState }: MediaStreamTrack) => readyState)).toEqual(['ended'])

  getUserMedia.mockRejectedValue(new DOMException('Permission denied', 'NotAllowedError'))
  expect(await permissions.requestCameraPermission()).toBe(false)
  state.mockResolvedValue({ state: 'denied' } as PermissionStatus)
  expect(await permissions.requestMicrophonePermission()).toBe(false)
  // One call for the microphone and one for the camera: a 'denied' state answers false without
  // opening anything.
  expect(getUserMedia).toHaveBeenCalledTimes(2)
})

test('the screen stays on for as long as somebody wants that, whatever the order of the answers', async () => {
  const locks: WakeLockSentinel[] = []
  // Taken before the spy is set, or the mock would call itself.
  const request = navigator.wakeLock.request.bind(navigator.wakeLock)
  vi.spyOn(navigator.wakeLock, 'request').mockImplementation(async () => {
    const lock = await request()
    locks.push(lock)
    return lock
  })
  const held = () => locks.filter(({ released }) => !released).length
  const screen = new WakelockService()
  // All four are called before a lock arrives, so three are requested. The first to arrive is kept
  // and the other two are released.
  await Promise.all([screen.enable(), screen.disable(), screen.enable(), screen.enable()])
  expect(held()).toBe(1)
  await screen.disable()
  expect(held()).toBe(0)

  await screen.enable()
  // As the browser does when the page is hidden.
  await locks.at(-1)?.release()
  // The listener hands back no promise to wait for, hence the poll below.
  document.dispatchEvent(new Event('visibilitychange'))
  await expect.poll(() => held()).toBe(1)
  await screen.disable()
})

const song = new File(['la'], 'Song.mp3', { type: 'audio/mpeg' })

// Only an AbortError counts as the user's choice; another refusal of the sheet falls back to
// saving.
test.each([
  ['shared', async () => {}],
  ['dismissed', () => Promise.reject(new DOMException('Share canceled', 'AbortError'))],
  ['saved', () => Promise.reject(new DOMException('Must be handling a user gesture', 'NotAllowedError'))],
])('a file is %s', async (expected, share) => {
  const saved: string[] = []
  // A function rather than an arrow, since its this is the link that would start the download.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    saved.push(this.download)
  })
  Object.assign(navigator, { canShare: () => true, share })
  expect(await new ShareService().shareXFiles([song])).toBe(expected)
  expect(saved).toEqual(expected === 'saved' ? ['Song.mp3'] : [])
})

test('without a share sheet an address is copied, if the browser lets it', async () => {
  Object.assign(navigator, { canShare: undefined })
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValueOnce()
  expect(await new ShareService().shareUri('https://a.b/invite/x')).toBe('copied')
  expect(writeText).toHaveBeenCalledWith('https://a.b/invite/x')
  writeText.mockRejectedValueOnce(new DOMException('Write permission denied', 'NotAllowedError'))
  expect(await new ShareService().shareUri('https://a.b/invite/x')).toBe('refused')
})
