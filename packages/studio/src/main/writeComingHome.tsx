import { renderToStaticMarkup } from 'react-dom/server'
import { supportedAppLocales } from '../i18n/locale_activation.ts'
import { LocaleSettings } from '../i18n/strings.ts'
import { ComingHome } from '../screens/organizer/home/ComingHome.tsx'
import home from '../screens/organizer/home/Home.module.css?inline'
import projects from '../screens/organizer/projects/Projects.module.css?inline'
import iconOverLabel from '../ui/lists/IconOverLabel.module.css?inline'

/** What the sheet of the first script hasn't. */
const styles = home + projects + iconOverLabel

/** What the page shows before its scripts are there, in each language. */
export async function writeComingHome(): Promise<Record<string, string>> {
  const written: Record<string, string> = {}
  for (const locale of supportedAppLocales) {
    await LocaleSettings.setLocale(locale)
    written[locale] = renderToStaticMarkup(<ComingHome styles={styles} />)
  }
  return written
}
