import { type StorageApi, StorageKey } from '@quavella/acp/storage/StorageApi'
import type { Router } from '../../ui/router/Router.ts'
import type { UserService } from '../user/UserService.ts'

interface Needs {
  readonly preferences: StorageApi<string>
  readonly authenticatedClient: { restoreSession(): Promise<boolean> }
  readonly quavellaWebService: { goToProjectsInWeb(): Promise<unknown> }
  readonly router: Pick<Router, 'go'>
  readonly userService: Pick<UserService, 'hasFeature' | 'isNativeStudioAllowed'>
}

/** "true" for somebody who works in the native studio. */
export const nativeStudio = new StorageKey('native_studio')

/** Knows whether somebody works in the native studio or in the web experience, and leads from one to the other. */
export class StudioToggleService {
  private readonly needs: Needs
  private isNative = false

  constructor(needs: Needs) {
    this.needs = needs
  }

  async init(): Promise<void> {
    this.isNative = (await this.needs.preferences.read(nativeStudio)) === 'true'
  }

  get isNativeStudio(): boolean {
    return this.isNative
  }

  /** The choice is kept once the home page has shown: see `persistNativeStudioPreference`. */
  enableNativeStudio(): void {
    this.isNative = true
  }

  persistNativeStudioPreference(): Promise<void> {
    return this.needs.preferences.write(nativeStudio, String(this.isNative))
  }

  /** Follows what the service allows, or wants, for the user who has just signed in. Without an answer all stays. */
  async update(): Promise<void> {
    const { userService } = this.needs
    const isAllowed = await userService.isNativeStudioAllowed().catch(() => undefined)
    if (isAllowed === false) await this.leaveNativeStudio()
    else if (isAllowed && (await userService.hasFeature('forceNativeStudio'))) await this.enterNativeStudio()
  }

  readonly toggle = async (): Promise<void> => {
    if (!this.isNative && (await this.needs.userService.isNativeStudioAllowed()))
      await this.enterNativeStudio()
    else await this.leaveNativeStudio()
  }

  private async enterNativeStudio(): Promise<void> {
    this.enableNativeStudio()
    await this.needs.router.go('/home')
  }

  private async leaveNativeStudio(): Promise<void> {
    // Fails without a connection: the website would not open, and there would be no way back.
    await this.needs.authenticatedClient.restoreSession()
    this.isNative = false
    await this.persistNativeStudioPreference()
    await this.needs.quavellaWebService.goToProjectsInWeb()
  }
}
