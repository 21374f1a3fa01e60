/*
 * Checks in a browser how rendered screens follow the app's language, from the device's event down
 * to the texts on screen. The language is shared by the whole module, so it goes back to English
 * after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { AppLocale } from './AppLocale.ts'
import { LocaleChangeObserver } from './locale_activation.ts'
import { LocaleSettings, t } from './strings.ts'
import { Translated, TranslationProvider, useLocale } from './TranslationProvider.tsx'

afterEach(() => {
  vi.restoreAllMocks()
  LocaleSettings.setLocaleSync(AppLocale.en)
})

test('a screen follows the languages of the device', async () => {
  let renders = 0
  function Settings() {
    renders++
    return <h1 lang={useLocale()}>{t.user.settings.title}</h1>
  }
  const languages = vi.spyOn(navigator, 'languages', 'get').mockReturnValue(['en-GB'])
  await LocaleChangeObserver.start()
  const screen = await render(
    <TranslationProvider>
      <Settings />
    </TranslationProvider>,
  )
  const title = screen.getByRole('heading')
  await expect.element(title).toHaveTextContent('Settings')

  // German is translated but not offered, so the second language, Swedish, is taken.
  languages.mockReturnValue(['de-DE', 'sv-SE'])
  dispatchEvent(new Event('languagechange'))
  await expect.element(title).toHaveTextContent('Inställningar')
  await expect.element(title).toHaveAttribute('lang', 'sv')
  expect(document.documentElement.lang).toBe('sv')

  // The same languages again resolve to Swedish again. The count stays at two, one render for each
  // language, because an unchanged language must not render the screen anew.
  dispatchEvent(new Event('languagechange'))
  await expect.poll(() => renders).toBe(2)
})

test('a screen that the router keeps changes its language, but not its state', async () => {
  const Screen = () => <input aria-label={t.common.cancel} />
  // One element object, passed on at each render as a router would. React would skip it if
  // `Translated` didn't copy it.
  const kept = (
    <Translated>
      <Screen />
    </Translated>
  )
  const screen = await render(<TranslationProvider>{kept}</TranslationProvider>)
  await screen.getByLabelText('Cancel').fill('My song')
  await LocaleSettings.setLocale(AppLocale.sv)
  await expect.element(screen.getByLabelText('Avbryt')).toHaveValue('My song')
})

test('a screen without a provider above it fails', async () => {
  // React logs the error that this test provokes.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const Bare = () => useLocale()
  await expect(render(<Bare />)).rejects.toThrow('TranslationProvider')
})
