/*
 * Catches what its children throw while they render and shows `UnexpectedError` in their place,
 * handing it the error and the project open at that time.
 */
import { Component, type ReactNode } from 'react'
import { UnexpectedError } from './UnexpectedError.tsx'

interface Props {
  errorReporting: { readonly openProjectId: string | undefined; unexpectedErrorShown(): void }
  children: ReactNode
}

/** Shows in place of what it holds that it failed, when it does. */
export class ErrorBoundary extends Component<Props, { failure?: { readonly error: unknown } }> {
  override readonly state: { failure?: { readonly error: unknown } } = {}

  static getDerivedStateFromError(error: unknown) {
    // Wrapped in an object, so that even a thrown `undefined` or `null` counts as a failure in
    // `render`.
    return { failure: { error } }
  }

  override render() {
    const { errorReporting, children } = this.props
    const { failure } = this.state
    if (!failure) return children
    return (
      <UnexpectedError
        error={failure.error}
        errorReporting={errorReporting}
        projectId={errorReporting.openProjectId}
      />
    )
  }
}
