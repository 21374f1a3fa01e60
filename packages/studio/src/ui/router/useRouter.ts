import { createContext, useContext, useEffect, useEffectEvent } from 'react'
import type { Router } from './Router.ts'
import { useCloseRequest } from './useCloseRequest.ts'

/** What a screen needs to lead elsewhere. */
export type Navigator = Pick<Router, 'go' | 'push' | 'pop' | 'stay' | 'holdBack'>

export const RouterContext = createContext<Navigator | undefined>(undefined)

/** Whether the page around a component is on screen. Pages below another one stay as they are. */
export const OnTopContext = createContext(true)

/** None for what is shown before there are any pages, or in place of them. */
export const useRouterIfAny = (): Navigator | undefined => useContext(RouterContext)

export function useRouter(): Navigator {
  const router = useRouterIfAny()
  if (!router) throw new Error('No router above this screen')
  return router
}

/** While there is something to close, the back button of the device or the browser closes that instead of leaving the page. */
export function useBackButton(close: (() => void) | undefined): void {
  useCloseRequest(close)
  const holdBack = useRouterIfAny()?.holdBack
  const closeNow = useEffectEvent(() => close?.())
  const isOnTop = useContext(OnTopContext)
  const isHeld = close !== undefined && isOnTop
  useEffect(() => (isHeld ? holdBack?.(closeNow) : undefined), [isHeld, holdBack])
}
