import type { Page } from 'playwright-core'
import { expect } from 'vitest'

/** In milliseconds: so long a busy machine may take to show what a selected track can do. */
const toolsTimeout = 5000

/** Touches the track at this place of the timeline. On a page that has just come, no touch counts. */
export async function selectTrack(page: Page, place: () => Promise<{ x: number; y: number }>): Promise<void> {
  const tools = page.getByTestId('delete-button')
  const touch = async () => {
    const { x, y } = await place()
    await page.touchscreen.tap(x, y)
    return tools.waitFor({ state: 'attached', timeout: toolsTimeout }).then(
      () => true,
      () => false,
    )
  }
  await expect.poll(touch).toBe(true)
}
