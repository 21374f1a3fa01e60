/*
 * Gathers the exports of all demo files and shows them as titled sections, on the page itself or
 * in frames of the size of a device. A frame loads this same page again, with appearance and
 * language in the query and the section in the hash, so the address is all that the outer page
 * tells it. Inside a frame the bar is left out.
 */
import { type ComponentType, type ReactNode, use, useEffect, useState, useSyncExternalStore } from 'react'
import { AppLocale } from '../../i18n/AppLocale.ts'
import { LocaleSettings } from '../../i18n/strings.ts'
import { TranslationProvider, useLocale } from '../../i18n/TranslationProvider.tsx'
import { Picker } from '../../ui/controls/Picker.tsx'
import { PillToggle } from '../../ui/controls/PillToggle.tsx'
import type { ThemeMode } from '../../ui/themes/ThemeService.ts'
import styles from './TamaroDemo.module.css'

type Sections = Record<string, ComponentType>

/**
 * The glob gives paths with functions that load them. `sort` compares the pairs as text, which
 * begins with the path, so the sections follow the order of the files.
 */
const files = Object.entries(import.meta.glob<Sections>('../../**/*.demo.tsx')).sort()
/**
 * Made once, outside the component, because `use` needs the same promise at every render. A file
 * with two exports gives two sections, so a demo file may export nothing but components.
 */
const demos = Promise.all(files.map(([, load]) => load())).then((modules) =>
  modules.flatMap(Object.entries<ComponentType>),
)

/** "TrackColours" → "Track colours" */
const title = (name: string) => name.replace(/(?<=[a-z])[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`)

const devices = { phone: [390, 844], tablet: [1180, 820] } as const

const parameters = new URLSearchParams(location.search)
const locales = Object.values(AppLocale)

/**
 * Kept outside `Device`, so that it stays the same function and React need not subscribe again at
 * each render.
 */
const watchHash = (listener: () => void) => {
  window.addEventListener('hashchange', listener)
  return () => window.removeEventListener('hashchange', listener)
}

function Device({ device, mode }: { device: keyof typeof devices; mode: ThemeMode }) {
  const [width, height] = devices[device]
  const hash = useSyncExternalStore(watchHash, () => location.hash)
  // For example `?mode=dark&language=en#TrackColours`. A new hash scrolls the frame without
  // loading it again, while a new language changes the query and loads it anew.
  const address = `?mode=${mode}&language=${useLocale()}${hash}`
  return (
    <iframe
      className={styles.device}
      title={`${device}, ${mode}`}
      src={address}
      width={width}
      height={height}
    />
  )
}

function Language() {
  const locale = useLocale()
  // Goes round at both ends. With three locales, one step back from the first gives -1, which `at`
  // counts from the end, and one step on from the last gives 3 % 3, the first.
  const turn = (steps: number) => () =>
    LocaleSettings.setLocale(locales.at((locales.indexOf(locale) + steps) % locales.length) ?? 'en')
  return (
    <div className={styles.language}>
      <Picker onPrevious={turn(-1)} onNext={turn(1)} onPress={undefined}>
        {new Intl.DisplayNames('en', { type: 'language' }).of(locale)}
      </Picker>
    </div>
  )
}

/** Shows every control in every state. Files named *.demo.tsx export its sections. */
export const TamaroDemo = () => (
  <TranslationProvider>
    <Demo />
  </TranslationProvider>
)

function Demo() {
  // So that all texts are written anew.
  useLocale()
  const sections = use(demos)
  // A frame starts with the view 'page' and has no bar to change it, so frames do not nest.
  const isFramed = window !== parent
  const [view, setView] = useState<'page' | keyof typeof devices>('page')
  const [mode, setMode] = useState((parameters.get('mode') as ThemeMode) ?? 'system')
  // An empty string takes the inline value away and leaves the choice to the style sheets.
  document.documentElement.style.colorScheme = mode === 'system' ? '' : mode
  // The browser looked for the section before it was there.
  useEffect(() => {
    // Without a hash the id is empty, nothing is found, and the page stays at its top.
    document.getElementById(location.hash.slice(1))?.scrollIntoView()
    void LocaleSettings.setLocale((parameters.get('language') as AppLocale) ?? AppLocale.en)
  }, [])

  const pages: ReactNode =
    view === 'page' ? (
      sections.map(([name, Section]) => (
        <section key={name} id={name} className={styles.section}>
          <h2 className={styles.title}>{title(name)}</h2>
          <Section />
        </section>
      ))
    ) : (
      <div className={styles.devices}>
        <Device device={view} mode="light" />
        <Device device={view} mode="dark" />
      </div>
    )

  return (
    <div className={styles.demo}>
      {!isFramed && (
        <header className={styles.bar}>
          <h1 className={styles.name}>Tamaro Demo</h1>
          <PillToggle
            aria-label="Size"
            value={view}
            onChange={setView}
            items={[
              { value: 'page', text: 'Page' },
              { value: 'phone', text: 'Phone' },
              { value: 'tablet', text: 'Tablet' },
            ]}
          />
          <PillToggle
            aria-label="Appearance"
            value={mode}
            onChange={setMode}
            items={[
              { value: 'system', text: 'System' },
              { value: 'light', text: 'Light' },
              { value: 'dark', text: 'Dark' },
            ]}
          />
          <Language />
          <nav>
            {sections.map(([name]) => (
              <a key={name} href={`#${name}`}>
                {title(name)}
              </a>
            ))}
          </nav>
        </header>
      )}
      <main>{pages}</main>
    </div>
  )
}
