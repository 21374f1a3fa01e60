import { useEffect } from 'react'
import type { Named } from '../../../services/Services.ts'
import { useRouter } from '../../../ui/router/useRouter.ts'
import { NativeWelcome, welcomeColor } from './NativeWelcome.tsx'

/** Colours what the device shows around the app, for as long as the page is there. */
function useSystemBarColor(color: string) {
  useEffect(() => {
    const meta = document.createElement('meta')
    Object.assign(meta, { name: 'theme-color', content: color })
    // The first one holds.
    document.head.prepend(meta)
    return () => meta.remove()
  }, [color])
}

export function NativeWelcomeContainer({ appSettings }: Named<'AppSettings'>) {
  const { go } = useRouter()
  useSystemBarColor(welcomeColor)
  return (
    <NativeWelcome
      onStart={() => go('/home')}
      onCommunity={() => open(appSettings.communityUrl, '_blank', 'noopener')}
    />
  )
}
