import { Form } from '@base-ui/react/form'
import { type ReactNode, useRef } from 'react'
import { Button } from '../../../ui/controls/Button.tsx'
import type { Press } from '../../../ui/controls/usePreventDoublePress.ts'
import styles from './AccountForm.module.css'

interface Props {
  title?: string
  submitText: string
  /** In pixels, as long as the text has room there. */
  submitWidth?: number
  /** Comes when all fields are valid, and not again before it is done. */
  onSubmit: Press
  /** What the service said of fields, by their names, until they are changed. */
  errors?: Record<string, string> | undefined
  'data-testid'?: string
  children: ReactNode
}

/** Whoever mends a text is not to lose it with the next letter. */
function placeCursorAtEnd() {
  const { activeElement: field } = document
  if (field instanceof HTMLInputElement) field.setSelectionRange(field.value.length, field.value.length)
}

/** Its fields are checked when it is sent; the first one at fault gets the focus. */
export function AccountForm({ title, submitText, submitWidth, onSubmit, errors, children, ...rest }: Props) {
  const sending = useRef<Promise<void>>(undefined)

  async function send() {
    try {
      await onSubmit()
    } finally {
      sending.current = undefined
    }
  }

  return (
    // By then the form has given the focus to a field at fault, and selected all of its text.
    <div onSubmit={placeCursorAtEnd}>
      <Form
        className={styles.form}
        {...(errors && { errors })}
        onFormSubmit={() => {
          sending.current ??= send()
        }}
      >
        {title && <h2 className={styles.title}>{title}</h2>}
        {children}
        {/* The form is sent by the browser, which also does so for the enter key. The button waits with it. */}
        <Button
          {...rest}
          type="submit"
          primary
          minimumDuration={1}
          style={{ justifySelf: 'center', minWidth: submitWidth, marginTop: 8 }}
          onPress={() => sending.current}
        >
          {submitText}
        </Button>
      </Form>
    </div>
  )
}
