import axe from 'axe-core'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'

/** What keeps somebody from using the page as it is now. Only the colours differ in the dark. */
async function findBarriers(page: Page): Promise<string[]> {
  const rules = {
    // Menus lie outside of all landmarks, and keep the focus to themselves.
    light: { rules: { region: { enabled: !(await page.getByRole('menu').isVisible()) } } },
    dark: { runOnly: 'color-contrast' },
  }
  const found: string[] = []
  for (const colorScheme of ['light', 'dark'] as const) {
    await page.emulateMedia({ colorScheme })
    const { violations } = await page.evaluate(
      async (options) => {
        // Colours and what has just appeared are on their way still.
        await new Promise(requestAnimationFrame)
        const moving = document
          .getAnimations()
          .filter(({ playState }) => playState === 'running')
          .filter(({ effect }) => effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY)
        await Promise.allSettled(moving.map(({ finished }) => finished))
        return (globalThis as unknown as { axe: typeof axe }).axe.run(options)
      },
      { ...rules[colorScheme], resultTypes: ['violations' as const] },
    )
    for (const { id, nodes } of violations) {
      for (const { target, failureSummary } of nodes)
        found.push(`${colorScheme}: ${id}, ${target}, ${failureSummary}`)
    }
  }
  return found
}

/** Opens each screen in turn, and looks at it once this is there. */
export async function expectNoBarriers(page: Page, screens: readonly Screen[]) {
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await page.addInitScript(axe.source)
  const barriers: Record<string, string[]> = {}
  for (const [name, open, sight] of screens) {
    await open()
    await page.getByText(sight).first().waitFor()
    const found = await findBarriers(page)
    if (found.length > 0) barriers[name] = found
  }
  expect(barriers).toEqual({})
}

type Screen = readonly [name: string, open: () => Promise<unknown>, sight: string | RegExp]
