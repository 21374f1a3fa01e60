import { useRef, useState } from 'react'

/** With their secrets, so only for as long as the app runs. */
const drafts = new Map<string, object>()
const prefix = 'draft/'

/**
 * What somebody is about to send, kept beyond its page: whoever went back by mistake, or whose phone put the app
 * away meanwhile, finds it again.
 */
export function useDraft<Fields extends object>(
  name: string,
  initial: Fields,
  secrets: readonly (keyof Fields)[] = [],
) {
  const [fields, setFields] = useState<Fields>(() => ({
    ...initial,
    ...JSON.parse(sessionStorage.getItem(prefix + name) ?? '{}'),
    ...drafts.get(name),
  }))
  // A password manager fills in several fields at once.
  const latest = useRef(fields)

  function change(changed: Partial<Fields>) {
    latest.current = { ...latest.current, ...changed }
    drafts.set(name, latest.current)
    const open = Object.entries(latest.current).filter(([field]) => !secrets.includes(field as keyof Fields))
    sessionStorage.setItem(prefix + name, JSON.stringify(Object.fromEntries(open)))
    setFields(latest.current)
  }

  return [fields, change] as const
}

/** For when somebody has come in: the next one on this device begins anew. */
export function forgetDrafts(): void {
  drafts.clear()
  for (const key of Object.keys(sessionStorage)) if (key.startsWith(prefix)) sessionStorage.removeItem(key)
}
