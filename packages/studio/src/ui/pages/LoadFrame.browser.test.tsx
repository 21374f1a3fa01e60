/*
 * Tests `LoadFrame` together with `useLoaded` in a browser. Each load hands out a promise that the
 * test settles by its index, so it can let answers arrive late, out of order or not at all.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { type Loaded, useLoaded } from '../loading/useLoaded.ts'
import { LoadFrame } from './LoadFrame.tsx'

/** A screen whose service answers when the test says so. */
async function renderScreen() {
  const answers: PromiseWithResolvers<string>[] = []
  const errorReporting = { reportException: vi.fn() }
  // Set in each render, so that `reload` calls what the latest render got.
  let loaded: Loaded<string> | undefined
  function Screen() {
    loaded = useLoaded(() => {
      const answer = Promise.withResolvers<string>()
      answers.push(answer)
      return answer.promise
    })
    return (
      <LoadFrame loaded={loaded} errorReporting={errorReporting}>
        {(text) => <p>{text}</p>}
      </LoadFrame>
    )
  }
  const screen = await render(<Screen />)
  return { screen, answers, errorReporting, reload: () => loaded?.reload() }
}

test('content stays while it is loaded anew, and the last request decides', async () => {
  const { screen, answers, reload } = await renderScreen()
  await expect.element(screen.getByRole('progressbar')).toBeInTheDocument()
  answers[0]?.resolve('first')
  await expect.element(screen.getByText('first')).toBeInTheDocument()
  // Both run at once and wait as `answers[1]` and `answers[2]`; the later one is answered first.
  void reload()
  void reload()
  await expect.element(screen.getByText('first')).toBeInTheDocument()
  answers[2]?.resolve('third')
  await expect.element(screen.getByText('third')).toBeInTheDocument()
  answers[1]?.resolve('second')
  // Nothing is to change, so there is nothing to poll for: the overtaken answer gets 50 ms in
  // which it could wrongly show.
  await new Promise((resolve) => setTimeout(resolve, 50))
  await expect.element(screen.getByText('third')).toBeInTheDocument()
})

test('a failure is reported once and can be tried again, without a flash when that fails soon', async () => {
  const { screen, answers, errorReporting } = await renderScreen()
  answers[0]?.reject(new Error('Oops'))
  const retry = screen.getByRole('button', { name: 'Retry' })
  // Time stands still, however busy the machine is.
  const pause = document.head.appendChild(document.createElement('style'))
  // Holds the cover at the beginning of its animation, where it is there but not yet visible.
  pause.textContent = '* { animation-play-state: paused !important; }'
  await retry.click()
  await expect.poll(() => answers.length).toBe(2)
  // Without `includeHidden` a search by role passes over what is hidden.
  const cover = screen.getByRole('progressbar', { includeHidden: true })
  await expect.element(cover).not.toBeVisible()
  await expect.element(retry).toBeVisible()
  pause.remove()
  await expect.element(cover).toBeVisible()
  // The failed page stays beneath the cover with the same error, so its effect does not report a
  // second time.
  expect(errorReporting.reportException).toHaveBeenCalledOnce()
  answers[1]?.resolve('content')
  await expect.element(screen.getByText('content')).toBeInTheDocument()
})
