import { type ComponentProps, useEffect, useRef, useState } from 'react'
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
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])

  function change(next: string) {
    setText(next)
    clearTimeout(timer.current)
    timer.current = setTimeout(() => onChange(next), pause)
  }

  function clear() {
    setText('')
    clearTimeout(timer.current)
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
