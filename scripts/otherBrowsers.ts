import { findProgram, installPackages } from './debianPackages.ts'

/** What has to be there for each, beside the browser a screen or loudspeaker that this machine may lack. */
const programs = {
  Firefox: ['firefox-esr', 'pulseaudio'],
  WebKit: ['WebKitWebDriver', 'gjs', 'Xvfb'],
}

const packages = ['firefox-esr', 'pulseaudio', 'webkit2gtk-driver', 'gir1.2-webkit2-4.1', 'gjs', 'xvfb']

export type OtherBrowser = keyof typeof programs

export const hasBrowser = (name: OtherBrowser): boolean =>
  programs[name].every((program) => findProgram(program))

export function installOtherBrowsers(): void {
  installPackages('Firefox and WebKit, to test the app in them', packages)
  for (const name of ['Firefox', 'WebKit'] as const) {
    if (!hasBrowser(name)) console.log(`The app is not tested in ${name}, which is not installed.`)
  }
}
