import { findProgram } from './debianPackages.ts'

/** What has to be there for each, beside the browser a screen or loudspeaker that this machine may lack. */
const programs = {
  Firefox: ['firefox-esr', 'pulseaudio'],
  WebKit: ['WebKitWebDriver', 'gjs', 'Xvfb'],
}

export type OtherBrowser = keyof typeof programs

export const hasBrowser = (name: OtherBrowser): boolean =>
  programs[name].every((program) => findProgram(program))

/** Debian has them in firefox-esr, pulseaudio, webkit2gtk-driver, gir1.2-webkit2-4.1, gjs and xvfb. */
export function tellMissingBrowsers(): void {
  for (const name of ['Firefox', 'WebKit'] as const) {
    if (!hasBrowser(name)) console.log(`The app is not tested in ${name}, which is not installed.`)
  }
}
