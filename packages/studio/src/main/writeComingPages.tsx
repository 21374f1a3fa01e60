import type { ReactNode } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import type { HtmlTagDescriptor } from 'vite'
import { supportedAppLocales } from '../i18n/locale_activation.ts'
import { LocaleSettings } from '../i18n/strings.ts'
import transport from '../screens/arranger/transport/TransportControls.module.css?inline'
import collaboration from '../screens/collaboration/Collaboration.module.css?inline'
import { ComingHome } from '../screens/organizer/home/ComingHome.tsx'
import home from '../screens/organizer/home/Home.module.css?inline'
import projects from '../screens/organizer/projects/Projects.module.css?inline'
import quickRecord from '../screens/quick_recording/QuickRecordTarget.module.css?inline'
import navigation from '../screens/studio/navigation/Navigation.module.css?inline'
import tracks from '../screens/studio/page/ComingStudio.module.css?inline'
import { ComingStudio } from '../screens/studio/page/ComingStudio.tsx'
import studio from '../screens/studio/page/Studio.module.css?inline'
import iconButton from '../ui/controls/IconButton.module.css?inline'
import scrollIndicator from '../ui/controls/ScrollIndicator.module.css?inline'
import iconOverLabel from '../ui/lists/IconOverLabel.module.css?inline'
import frame from '../ui/router/PageFrame.module.css'
import splitView from '../ui/split_view/SplitView.module.css?inline'
import type { NextPage } from './nextPage.ts'

/** With what the sheet of the first script hasn't. */
const write = (styles: readonly string[], page: ReactNode) =>
  renderToStaticMarkup(
    <div id="coming-page" className={frame.page} aria-hidden="true" inert>
      <style>{styles.join('')}</style>
      {page}
    </div>,
  )

const homeStyles = [home, projects, quickRecord, iconButton, iconOverLabel]
const studioStyles = [
  studio,
  tracks,
  collaboration,
  transport,
  navigation,
  iconButton,
  scrollIndicator,
  iconOverLabel,
  splitView,
]

/** What the page shows before its scripts are there, in each language. As data, of which the browser reads only one. */
export async function writeComingPages(): Promise<HtmlTagDescriptor[]> {
  const written: HtmlTagDescriptor[] = []
  for (const lang of supportedAppLocales) {
    await LocaleSettings.setLocale(lang)
    const pages: Record<NextPage, string> = {
      home: write(homeStyles, <ComingHome />),
      studio: write(studioStyles, <ComingStudio isEmpty={false} />),
      emptyStudio: write(studioStyles, <ComingStudio isEmpty />),
    }
    for (const [name, children] of Object.entries(pages)) {
      written.push({ tag: 'script', attrs: { type: 'text/html', 'data-page': name, lang }, children })
    }
  }
  return written
}
