/*
 * Keeps the typed text in its own state and hands it on late: a change restarts a timer, and the
 * text that outlasts it goes to the caller. Clearing skips the timer.
 */
import { type ComponentProps, useEffect, useEffectEvent, useState } from 'react'
import { Input } from './Input.tsx'

interface Props
  extends Omit<ComponentProps<'input'>, 'value' | 'defaultValue' | 'onChange' | 'onSubmit' | 'className'> {
  hintText: string
  /** Comes when the typing pauses for half a second, or at once when the field is cleared. */
  onChange: (text: string) => void
  initialText?: string
}

const pause = 500

export function SearchInput({ onChange, initialText = '', ...rest }: Props) {
  const [text, setText] = useState(initialText)
  const [unreported, setUnreported] = useState<string>()
  // Calls the newest onChange, so that a new function from the caller does not restart the pause.
  const report = useEffectEvent(onChange)
  useEffect(() => {
    // Undefined means that nothing waits; an empty text left by deleting is still reported.
    if (unreported === undefined) return
    const timer = setTimeout(report, pause, unreported)
    return () => clearTimeout(timer)
  }, [unreported])

  function change(next: string) {
    setText(next)
    setUnreported(next)
  }

  function clear() {
    setText('')
    // Otherwise the waiting timer would report the old text after the empty one.
    setUnreported(undefined)
    onChange('')
  }

  return (
    <Input
      type="search"
      enterKeyHint="search"
      {...rest}
      value={text}
      onChange={change}
      clearButton
      onClear={clear}
    />
  )
}
