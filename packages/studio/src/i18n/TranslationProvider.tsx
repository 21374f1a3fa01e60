import {
  cloneElement,
  createContext,
  type ReactElement,
  type ReactNode,
  useContext,
  useLayoutEffect,
  useSyncExternalStore,
} from 'react'
import type { AppLocale } from './AppLocale.ts'
import { LocaleSettings } from './strings.ts'

const LocaleContext = createContext<AppLocale | undefined>(undefined)

/** Stands above all screens. */
export function TranslationProvider({ children }: { children: ReactNode }) {
  const locale = useSyncExternalStore(LocaleSettings.subscribe, LocaleSettings.getLocale)
  // Screen readers pronounce the page in this language.
  useLayoutEffect(() => {
    document.documentElement.lang = locale
  }, [locale])
  return <LocaleContext value={locale}>{children}</LocaleContext>
}

/** The language of `t`. Whoever asks for it renders again, with the new texts, when it changes. */
export function useLocale(): AppLocale {
  const locale = useContext(LocaleContext)
  if (!locale) throw new Error('No TranslationProvider above this screen')
  return locale
}

/**
 * Stands around each screen that a router keeps, so that it shows the new texts when the language changes.
 * The screen keeps its state. What is memoized within it calls `useLocale` itself.
 */
export function Translated({ children }: { children: ReactElement }) {
  useLocale()
  // React skips an element that it has seen before, but not its copy.
  return cloneElement(children)
}
