/*
 * Shows the text fields side by side in their variants: with label, hint and validator, with a
 * clear button, disabled, as password and as search. They share one form, so the submit button
 * makes the validator of the username run.
 */
import { Form } from '@base-ui/react/form'
import { useState } from 'react'
import { Button } from './Button.tsx'
import { Input } from './Input.tsx'
import { PasswordInput } from './PasswordInput.tsx'
import { SearchInput } from './SearchInput.tsx'

export function Inputs() {
  // Holds what SearchInput reported last, which is not each letter typed, as it waits for a pause.
  const [query, setQuery] = useState('')
  return (
    <Form style={{ display: 'grid', gap: 16, maxWidth: 400 }}>
      <Input
        name="username"
        label="Username or email"
        hintText="Username or email"
        helperText="Letters and numbers only"
        validator={(text) => (text ? undefined : 'Enter your username.')}
      />
      <PasswordInput name="password" label="Password" initialText="secret" />
      <Input aria-label="Track name" initialText="Lead vocals" clearButton />
      <Input aria-label="Disabled" initialText="Disabled" clearButton disabled />
      <SearchInput hintText="Search loops" onChange={setQuery} />
      <span>Searched for “{query}”</span>
      <Button type="submit" primary minimumDuration={0} onPress={() => {}}>
        Check the form
      </Button>
    </Form>
  )
}
