/*
 * Adds a button to Input that switches the type between password and text. The text is kept by
 * Input or its owner, not here, so switching leaves it alone.
 */
import { useState } from 'react'
import { t } from '../../i18n/strings.ts'
import { FieldButton } from './FieldButton.tsx'
import { Input, type InputProps } from './Input.tsx'

/**
 * Without the props that are fixed here, type and suffixIcon among them.
 */
type Props = Omit<InputProps, 'type' | 'disabled' | 'autoFocus' | 'clearButton' | 'suffixIcon'>

export function PasswordInput(props: Props) {
  const [isVisible, setVisible] = useState(false)
  return (
    <Input
      {...props}
      type={isVisible ? 'text' : 'password'}
      autoCapitalize="none"
      suffixIcon={
        <FieldButton
          icon={isVisible ? 'eyeOpen' : 'eyeClosed'}
          aria-label={t.common.showPassword}
          aria-pressed={isVisible}
          onPress={() => setVisible(!isVisible)}
        />
      }
    />
  )
}
