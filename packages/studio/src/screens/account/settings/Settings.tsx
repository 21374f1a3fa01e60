/*
 * Draws the settings: a banner, the choice of theme, the button for logging out, and facts about
 * the version and the user. What it shows comes from the props and the translations, and changes
 * go out through callbacks, except that it opens the licences itself. The chosen theme is not kept
 * here, so a press shows only once the parent passes the new themeMode back.
 */
import { t } from '../../../i18n/strings.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import type { Press } from '../../../ui/controls/usePreventDoublePress.ts'
import { ListRow } from '../../../ui/lists/ListRow.tsx'
import { TamaroSvgAsset } from '../../../ui/themes/TamaroSvgAsset.tsx'
import type { ThemeMode } from '../../../ui/themes/ThemeService.ts'
import { showLicenses } from '../account_page/Licenses.tsx'
import { TextLink } from '../account_page/TextLink.tsx'
import { BetaInfoBanner } from './BetaInfoBanner.tsx'
import styles from './Settings.module.css'

interface Props {
  themeMode: ThemeMode
  /**
   * Called on every press, also for the mode that is already chosen.
   */
  onThemeMode: (mode: ThemeMode) => void
  /** Their name and address, as far as they are known. */
  user: string
  /**
   * Shown in the facts and, through showLicenses, in the title of the licences sheet.
   */
  appVersion: string
  onLogOut: Press
  onLearnMore: Press
}

/**
 * Sets the order on screen, and each mode also names its picture: 'dark' shows
 * assets/images/dark.svg. A new mode needs an entry here, a title in the component and a picture
 * of that name.
 */
const themeModes: readonly ThemeMode[] = ['dark', 'light', 'system']

/** A page of the home screen. */
export function Settings({ themeMode, onThemeMode, user, appVersion, onLogOut, onLearnMore }: Props) {
  const texts = t.user.settings
  // Looked up by mode, so each ThemeMode needs its key; 'system' goes by the words for the
  // device's theme.
  const titles = { dark: texts.darkTheme, light: texts.lightTheme, system: texts.deviceTheme }
  return (
    <div className={styles.page}>
      <div className={styles.column}>
        <h1 className={styles.title}>{texts.title}</h1>
        <BetaInfoBanner onLearnMore={onLearnMore} />
        <p className={styles.note}>{texts.accountSettingsWeb}</p>
        <h2 id="theming" className={styles.label}>
          {texts.theming}
        </h2>
        <div className={styles.themes} role="radiogroup" aria-labelledby="theming">
          {themeModes.map((mode) => (
            <ListRow
              key={mode}
              start={<TamaroSvgAsset path={`assets/images/${mode}.svg`} width={20} height={20} />}
              title={titles[mode]}
              checked={mode === themeMode}
              onPress={() => onThemeMode(mode)}
            />
          ))}
        </div>
        <Button style={{ alignSelf: 'center' }} onPress={onLogOut}>
          {texts.logOut}
        </Button>
        <p className={styles.facts}>
          {texts.version({ version: appVersion })}
          <br />
          {texts.loggedInUser({ user })}
        </p>
        <p className={styles.facts}>
          <TextLink onPress={() => showLicenses(appVersion)}>{texts.licenses}</TextLink>
        </p>
      </div>
    </div>
  )
}
