import type { ComponentProps } from 'react'
import { IconButton } from './IconButton.tsx'

/** Stands in a text field, and leaves it the focus: without that a phone's keyboard closes. */
export const FieldButton = (props: ComponentProps<typeof IconButton>) => (
  <IconButton {...props} onMouseDown={(event) => event.preventDefault()} />
)
