import { type ReactNode, useState } from 'react'
import { Button } from '../../ui/controls/Button.tsx'
import { type Navigator, RouterContext } from '../../ui/router/useRouter.ts'

interface Props {
  /** By their names; each may close itself. */
  pages: Readonly<Record<string, (close: () => void) => ReactNode>>
}

/** For demos: opens pages that fill the screen. */
export function FullPages({ pages }: Props) {
  // An empty name means that no page is open.
  const [name, setName] = useState('')
  const close = () => setName('')
  const leave = async () => close()
  const router = {
    go: leave,
    push: leave,
    pop: leave,
    // Nothing is held back here, but callers still get a function to call for the release.
    holdBack: () => () => {},
  } as unknown as Navigator
  return (
    <RouterContext value={router}>
      <div style={{ display: 'flex', flexWrap: 'wrap', gap: 16 }}>
        {Object.keys(pages).map((name) => (
          <Button key={name} minimumDuration={0} onPress={() => setName(name)}>
            {name}
          </Button>
        ))}
      </div>
      {name && (
        <div style={{ position: 'fixed', inset: 0, zIndex: 2, background: 'var(--background-base)' }}>
          {pages[name]?.(close)}
          <div style={{ position: 'fixed', bottom: 8, left: 8, opacity: 0.5 }}>
            <Button size="small" minimumDuration={0} onPress={close}>
              Leave
            </Button>
          </div>
        </div>
      )}
    </RouterContext>
  )
}
