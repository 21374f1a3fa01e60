/*
 * Refuses the microphone with a fake service and catches the button that the snack bar would
 * carry. That button is then rendered beside a `ModalHost` and pressed, to see the explanation
 * open and close.
 */
import type { ReactNode } from 'react'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { ModalHost } from '../../ui/modal/ModalHost.tsx'
import { MicrophoneAccess } from './MicrophoneAccess.tsx'

test('whoever has refused the microphone learns where to allow it', async () => {
  let way: ReactNode
  const access = new MicrophoneAccess({
    permissionService: { requestMicrophonePermission: async () => false },
    snackBarService: {
      async showSnackBar(_, options) {
        way = options?.trailing
        return () => {}
      },
    },
  })
  // The fake snack bar sets `way` as soon as it is called, so the button is there once `ask` has
  // answered.
  expect(await access.ask()).toBe(false)
  const screen = await render(
    <>
      <ModalHost />
      {way}
    </>,
  )
  await screen.getByRole('button', { name: 'Open settings' }).click()
  await expect.element(screen.getByText(/allow the microphone/)).toBeVisible()
  await screen.getByRole('button', { name: 'OK' }).click()
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument()
})
