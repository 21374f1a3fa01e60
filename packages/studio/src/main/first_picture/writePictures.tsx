import type { ReactNode } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import type { HtmlTagDescriptor } from 'vite'
import { supportedAppLocales } from '../../i18n/locale_activation.ts'
import { LocaleSettings, t } from '../../i18n/strings.ts'
import { Start } from '../../screens/account/start/Start.tsx'
import transport from '../../screens/arranger/transport/TransportControls.module.css?inline'
import collaboration from '../../screens/collaboration/Collaboration.module.css?inline'
import { ComingHome } from '../../screens/organizer/home/ComingHome.tsx'
import home from '../../screens/organizer/home/Home.module.css?inline'
import projects from '../../screens/organizer/projects/Projects.module.css?inline'
import quickRecord from '../../screens/quick_recording/QuickRecordTarget.module.css?inline'
import navigation from '../../screens/studio/navigation/Navigation.module.css?inline'
import tracks from '../../screens/studio/page/ComingStudio.module.css?inline'
import { ComingStudio } from '../../screens/studio/page/ComingStudio.tsx'
import studio from '../../screens/studio/page/Studio.module.css?inline'
import { Button } from '../../ui/controls/Button.tsx'
import iconButton from '../../ui/controls/IconButton.module.css?inline'
import iconOverLabel from '../../ui/lists/IconOverLabel.module.css?inline'
import { StatusPage } from '../../ui/pages/StatusPage.tsx'
import frame from '../../ui/router/PageFrame.module.css'
import splitView from '../../ui/split_view/SplitView.module.css?inline'
import type { NextPage } from './nextPage.ts'

const ignore = () => {}

/** With what the sheet of the first script hasn't. What moves begins to do so with the page itself. */
const draw = (page: ReactNode, styles: readonly string[] = []) =>
  renderToStaticMarkup(
    <div id="first-picture" className={frame.page} aria-hidden="true" inert>
      <style>{['#first-picture * { animation-play-state: paused }', ...styles].join('')}</style>
      {page}
    </div>,
  )

/** Nothing is missing there: only those who have pressed a button need to know that the app is still coming. */
const startStyles = [
  '#first-picture:not(:has([data-pressed])) ~ #root :has(> [data-loading]) { visibility: hidden }',
]
const homeStyles = [home, projects, quickRecord, iconButton, iconOverLabel]
const studioStyles = [
  studio,
  tracks,
  collaboration,
  transport,
  navigation,
  iconButton,
  iconOverLabel,
  splitView,
]

const drawPictures = (): Record<NextPage, string> => ({
  start: draw(<Start onSignUp={ignore} onLogIn={ignore} />, startStyles),
  home: draw(<ComingHome />, homeStyles),
  studio: draw(<ComingStudio isEmpty={false} />, studioStyles),
  emptyStudio: draw(<ComingStudio isEmpty />, studioStyles),
})

/** For whom the app's own script got lost on its way. */
const drawLoss = () =>
  renderToStaticMarkup(
    <div className={frame.page}>
      <StatusPage picture="no-connection" title={t.common.errorLoading} message={t.app.notLoaded}>
        <Button primary onPress={ignore}>
          {t.common.retry}
        </Button>
      </StatusPage>
    </div>,
  )

/** What the page can show before its scripts are there, in each language. As data, of which the browser reads only one. */
export async function writePictures(): Promise<HtmlTagDescriptor[]> {
  const written: HtmlTagDescriptor[] = []
  for (const lang of supportedAppLocales) {
    await LocaleSettings.setLocale(lang)
    for (const [name, children] of Object.entries({ ...drawPictures(), lost: drawLoss() })) {
      written.push({ tag: 'script', attrs: { type: 'text/html', 'data-name': name, lang }, children })
    }
  }
  return written
}
