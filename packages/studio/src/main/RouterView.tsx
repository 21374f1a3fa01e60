/*
 * Draws the router's stack of pages, the last one on top, or a load indicator while the stack is
 * empty. Each page follows the loading of its own screen and has its own error boundary, so an
 * error while rendering one leaves the others standing.
 */
import { type ComponentProps, useSyncExternalStore } from 'react'
import { Translated } from '../i18n/TranslationProvider.tsx'
import { LoadIndicator } from '../ui/controls/LoadIndicator.tsx'
import { ErrorBoundary } from '../ui/pages/ErrorBoundary.tsx'
import { LoadFrame } from '../ui/pages/LoadFrame.tsx'
import { NextPageSign } from '../ui/router/NextPageSign.tsx'
import type { Page } from '../ui/router/Page.ts'
import { PageFrame } from '../ui/router/PageFrame.tsx'
import type { Router } from '../ui/router/Router.ts'
import { RouterContext } from '../ui/router/useRouter.ts'

/**
 * One object goes to both components, so it must meet the needs of both.
 */
type ErrorReporting = ComponentProps<typeof LoadFrame>['errorReporting'] &
  ComponentProps<typeof ErrorBoundary>['errorReporting']

function AsyncRouteContainer({ page, errorReporting }: { page: Page; errorReporting: ErrorReporting }) {
  // Read here and not in `RouterView`, so that news of one screen renders this container alone.
  const loaded = useSyncExternalStore(page.screen.subscribe, page.screen.read)
  return (
    <ErrorBoundary errorReporting={errorReporting}>
      <LoadFrame loaded={loaded} errorReporting={errorReporting}>
        {(screen) => <Translated>{screen}</Translated>}
      </LoadFrame>
    </ErrorBoundary>
  )
}

/** The open pages. Those below the top one keep their state. */
export function RouterView({ router, errorReporting }: { router: Router; errorReporting: ErrorReporting }) {
  // `read` must return the same array until the pages change: React compares by identity, and a
  // fresh array each time would render without end.
  const pages = useSyncExternalStore(router.subscribe, router.read)
  // The key ties state to `page.id`, not to the position.
  return (
    <RouterContext value={router}>
      {pages.length === 0 && <LoadIndicator />}
      {pages.map((page) => (
        <PageFrame key={page.id} isOnTop={page === pages.at(-1)}>
          <AsyncRouteContainer page={page} errorReporting={errorReporting} />
        </PageFrame>
      ))}
      {pages.length > 0 && <NextPageSign router={router} />}
    </RouterContext>
  )
}
