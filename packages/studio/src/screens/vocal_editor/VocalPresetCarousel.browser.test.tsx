import { Preset } from '@quavella/qproject/presets/Preset'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { VocalPresetCarousel } from './VocalPresetCarousel.tsx'

test('the sound in use is in the middle, also after another one was chosen', async () => {
  const presets = ['Loud', 'Dizzy', 'Church', 'Maggot'].map((name) =>
    Preset.empty.copy({ id: name, displayName: name }),
  )
  const draw = (activeId: string) => (
    <div style={{ width: 300, padding: '0 16px' }}>
      <VocalPresetCarousel presets={presets} activeId={activeId} onApply={() => {}} />
    </div>
  )
  const middleOf = (element: Element) => {
    const { left, width } = element.getBoundingClientRect()
    return Math.round(left + width / 2)
  }
  const screen = await render(draw('Loud'))
  const strip = screen.getByTestId('vocal-preset-carousel').element()
  for (const name of ['Loud', 'Maggot', 'Dizzy']) {
    await screen.rerender(draw(name))
    const tile = screen.getByRole('button', { name }).element()
    await expect.poll(() => middleOf(tile)).toBe(middleOf(strip))
    await new Promise((resolve) => setTimeout(resolve, 400))
    expect(middleOf(tile)).toBe(middleOf(strip))
  }
})
