import { useState } from 'react'
import { IconButton } from './IconButton.tsx'
import { Input, type InputProps } from './Input.tsx'

type Props = Omit<InputProps, 'type' | 'disabled' | 'autoFocus' | 'clearButton' | 'suffixIcon'>

export function PasswordInput(props: Props) {
  const [isVisible, setVisible] = useState(false)
  return (
    <Input
      {...props}
      type={isVisible ? 'text' : 'password'}
      autoCapitalize="none"
      suffixIcon={
        <IconButton
          icon={isVisible ? 'eyeOpen' : 'eyeClosed'}
          aria-label="Show password"
          aria-pressed={isVisible}
          onPress={() => setVisible(!isVisible)}
        />
      }
    />
  )
}
