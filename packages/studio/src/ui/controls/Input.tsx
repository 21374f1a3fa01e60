import { Field } from '@base-ui/react/field'
import {
  type ComponentProps,
  type CSSProperties,
  type ReactNode,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
} from 'react'
import { t } from '../../i18n/strings.ts'
import { FieldButton } from './FieldButton.tsx'
import styles from './Input.module.css'

export interface InputProps
  extends Omit<ComponentProps<'input'>, 'value' | 'defaultValue' | 'onChange' | 'onSubmit' | 'className'> {
  /** The text, where the owner keeps it; else the field keeps its own. */
  value?: string | undefined
  onChange?: ((text: string) => void) | undefined
  initialText?: string
  hintText?: string | undefined
  label?: string | undefined
  helperText?: string | undefined
  /** Answers what is wrong with the text. A form asks when it is sent. */
  validator?: ((text: string) => string | undefined) | undefined
  /** Enter, or the key that takes its place on a phone. */
  onSubmitted?: ((text: string) => void) | undefined
  /** Offers to clear the field while there is text. */
  clearButton?: boolean
  /** Comes in place of a change when the clear button is pressed. */
  onClear?: (() => void) | undefined
  suffixIcon?: ReactNode
}

export function Input({
  value,
  onChange,
  initialText = '',
  hintText,
  label,
  helperText,
  validator,
  onSubmitted,
  clearButton = false,
  onClear,
  suffixIcon,
  name,
  disabled = false,
  ref,
  ...rest
}: InputProps) {
  const [ownText, setOwnText] = useState(initialText)
  const text = value ?? ownText
  const input = useRef<HTMLInputElement>(null)
  useImperativeHandle(ref, () => input.current as HTMLInputElement)
  // Typing takes the place of a name that is there already.
  useEffect(() => {
    const element = input.current
    if (element === document.activeElement) element?.select()
    else element?.addEventListener('focus', () => element.select(), { once: true })
  }, [])

  function change(next: string) {
    setOwnText(next)
    onChange?.(next)
  }

  function clear() {
    if (onClear) onClear()
    else change('')
    input.current?.focus()
  }

  return (
    <Field.Root
      className={styles.field}
      {...(name && { name })}
      disabled={disabled}
      validate={(input) => validator?.(String(input ?? '')) ?? null}
    >
      {label && <Field.Label className={styles.label}>{label}</Field.Label>}
      <div className={styles.box}>
        <Field.Control
          autoCorrect="off"
          spellCheck={false}
          {...rest}
          ref={input}
          className={styles.input}
          placeholder={hintText}
          style={{ '--letters': hintText?.length } as CSSProperties}
          value={text}
          onValueChange={change}
          onKeyDown={(event) => {
            if (event.key === 'Enter' && !event.nativeEvent.isComposing) onSubmitted?.(text)
          }}
        />
        {clearButton && text && !disabled && (
          <FieldButton icon="circleCancel" aria-label={t.common.clear} onPress={clear} />
        )}
        {suffixIcon}
      </div>
      <Field.Error className={styles.error} />
      {helperText && <Field.Description className={styles.helper}>{helperText}</Field.Description>}
    </Field.Root>
  )
}
