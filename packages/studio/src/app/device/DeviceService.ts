import manifest from '../../../package.json' with { type: 'json' }

/** What Chromium tells of the device; other browsers say it all in their name. */
interface UserAgentData {
  getHighEntropyValues(names: readonly string[]): Promise<{
    readonly model: string
    readonly platform: string
    readonly platformVersion: string
    readonly fullVersionList: readonly { readonly brand: string; readonly version: string }[]
  }>
}

/** Big enough for layouts of a tablet; the size is in real pixels. */
export function isTabletScreen(pixelRatio: number, width: number, height: number): boolean {
  const longest = Math.max(width, height)
  return pixelRatio < 2 ? longest >= 1000 : pixelRatio === 2 && longest >= 1920
}

/** What the app must know of the device it runs on, and of itself. */
export class DeviceService {
  readonly appVersion = manifest.version
  /** As reports and usage events name it. */
  readonly appVersionForReporting = `studio-android-${manifest.version}`

  get isTablet(): boolean {
    return isTabletScreen(devicePixelRatio, innerWidth * devicePixelRatio, innerHeight * devicePixelRatio)
  }

  /** For reports: the device, the browser and the operating system. */
  async deviceInfo(): Promise<string> {
    const { userAgentData } = navigator as { userAgentData?: UserAgentData }
    if (!userAgentData) return navigator.userAgent
    const names = ['model', 'platform', 'platformVersion', 'fullVersionList']
    const { model, platform, platformVersion, fullVersionList } =
      await userAgentData.getHighEntropyValues(names)
    // The list holds an invented brand, so that nobody relies on there being only one.
    const browser = fullVersionList.findLast(({ brand }) => !/not.*brand/i.test(brand))
    const parts = [model, browser && `${browser.brand} ${browser.version}`, platform, platformVersion]
    return parts.filter(Boolean).join(' ')
  }
}
