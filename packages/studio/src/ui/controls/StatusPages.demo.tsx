/*
 * Shows status pages and a prompt over the whole window, picked from a row of buttons. A table
 * maps each name to a function that draws the page, and the chosen name is the only state. The
 * errors are made up, and the callbacks for reports and retries do nothing. The settings sheet is
 * a separate demo.
 */
import { OfflineException } from '@quavella/qapirequest/RemoteException'
import { type ReactNode, useState } from 'react'
import { AppUpdate } from '../pages/AppUpdate.tsx'
import { ExternalWebView } from '../pages/ExternalWebView.tsx'
import { LoadFailed } from '../pages/LoadFailed.tsx'
import { UnexpectedError } from '../pages/UnexpectedError.tsx'
import { Button } from './Button.tsx'
import { ForgotPassword } from './ForgotPassword.tsx'
import { Prompt } from './Prompt.tsx'
import { SheetWithHeader } from './SheetWithHeader.tsx'

const errorReporting = { reportException: () => {}, unexpectedErrorShown: () => {} }
const offline = new OfflineException({ message: 'No answer', uri: '/api/projects', statusCode: 0 })

const ignore = () => {}

/**
 * Functions rather than elements, so that an entry is drawn only when chosen and can be given the
 * way to close it. The keys are also the labels of the buttons.
 */
const pages: Record<string, (close: () => void) => ReactNode> = {
  'Load failed': () => <LoadFailed error={offline} errorReporting={errorReporting} onRetry={ignore} />,
  'Unexpected error': () => (
    <UnexpectedError error={new Error('Oops')} errorReporting={errorReporting} projectId="1" />
  ),
  'App update': () => <AppUpdate />,
  'External web view': () => (
    <ExternalWebView page="nativeRating" address="data:text/html,How do you like it?" />
  ),
  // Confirming and cancelling both lead back to the buttons. The other entries take no close and
  // are left by the Leave button.
  Prompt: (close) => (
    <Prompt title="Rename project" value="My song" onChange={ignore} onConfirm={close} onCancel={close} />
  ),
}

export function Pages() {
  // Empty while no page is open, which also hides the layer above the buttons.
  const [name, setName] = useState('')
  const close = () => setName('')
  return (
    <>
      <div style={{ display: 'flex', flexWrap: 'wrap', gap: 16 }}>
        {Object.keys(pages).map((name) => (
          <Button key={name} minimumDuration={0} onPress={() => setName(name)}>
            {name}
          </Button>
        ))}
        <ForgotPassword onPress={ignore} />
      </div>
      {name && (
        <div style={{ position: 'fixed', inset: 0, zIndex: 2 }}>
          {pages[name]?.(close)}
          <div style={{ position: 'fixed', bottom: 8, left: 8, opacity: 0.5 }}>
            <Button size="small" minimumDuration={0} onPress={close}>
              Leave
            </Button>
          </div>
        </div>
      )}
    </>
  )
}

/**
 * The close button does nothing here. The wrapper puts the colour of an elevated surface behind
 * the sheet.
 */
export const SettingsSheet = () => (
  <div style={{ background: 'var(--background-elevated-base)' }}>
    <SheetWithHeader title="Settings" onClose={ignore}>
      The settings
    </SheetWithHeader>
  </div>
)
