/*
 * Checks that the browser shows no message about missing loops, not even briefly, between waiting
 * for results and showing the first ones.
 */
import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { LoopBrowser } from './LoopBrowser.tsx'

test('nobody reads that there are no loops while these are still to come', async () => {
  const browser = (results?: readonly Loop1[]) => (
    <LoopBrowser
      lists={{ results, recommendations: [] }}
      searchQuery=""
      selectedTagNames={[]}
      isTablet={false}
      onSearch={() => {}}
      onToggleTag={() => {}}
      onLookAt={() => {}}
      renderLoop={({ name }) => <p>{name}</p>}
      listRef={null}
      tagsRef={null}
      kept={undefined}
    />
  )
  const screen = await render(browser())
  const texts: (string | null)[] = []
  // Looking at the page after the update would miss a message that came and went, so the text of
  // each added node is noted as it arrives.
  const changes = new MutationObserver((records) => {
    for (const { addedNodes } of records) for (const node of addedNodes) texts.push(node.textContent)
  })
  // Has to start before the rerender that brings the loops.
  changes.observe(screen.container, { childList: true, subtree: true })
  await screen.rerender(browser([{ id: 'boats', name: 'Paper Boats' } as Loop1]))
  await expect.element(screen.getByText('Paper Boats')).toBeInTheDocument()
  changes.disconnect()
  expect(texts.join()).not.toContain('Nothing found')
})
