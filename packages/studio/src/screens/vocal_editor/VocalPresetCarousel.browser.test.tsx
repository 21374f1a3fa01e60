/*
 * Drives the strip in a browser and measures where its tiles come to rest. The first test changes
 * activeId from outside and expects the strip to follow. The second swipes the strip and lets a
 * parent with state hand the applied id back, so that a choice runs full circle through onApply
 * and activeId.
 */
import { Preset } from '@quavella/qproject/presets/Preset'
import { useState } from 'react'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { middleOf as placeOf, swipe } from '../../testing/fingers.ts'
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
    // The poll passes at the first moment the tile is in the middle, even if the strip still
    // moves. After this pause it must be there still.
    await new Promise((resolve) => setTimeout(resolve, 400))
    expect(middleOf(tile)).toBe(middleOf(strip))
  }
})

test('a strip that is turned settles on one sound and takes it', async () => {
  const presets = Array.from({ length: 9 }, (_, index) =>
    Preset.empty.copy({ id: `${index}`, displayName: `Sound ${index}` }),
  )
  const applied: string[] = []
  function Sounds() {
    const [activeId, setActiveId] = useState('0')
    const apply = ({ id }: Preset) => {
      applied.push(id)
      setActiveId(id)
    }
    return (
      <div style={{ width: 300, padding: '0 16px' }}>
        <VocalPresetCarousel presets={presets} activeId={activeId} onApply={apply} />
      </div>
    )
  }
  const screen = await render(<Sounds />)
  const strip = screen.getByTestId('vocal-preset-carousel').element()
  const [x, y] = placeOf(strip)
  // The finger goes from 60 pixels right of the middle to 90 left of it: 150 pixels, or two and a
  // half tiles, so the strip has to settle.
  await swipe(
    Array.from({ length: 16 }, (_, index) => [x + 60 - 10 * index, y]),
    300,
  )
  await expect.poll(() => applied.length).toBe(1)
  // Ids are indexes here, so sound 3 rests at 180.
  await expect.poll(() => strip.scrollLeft).toBe(60 * Number(applied[0]))
  await new Promise((resolve) => setTimeout(resolve, 400))
  // The scroll that settles the strip ends with a scroll event of its own, which must not apply a
  // sound again.
  expect([applied.length, strip.scrollLeft]).toEqual([1, 60 * Number(applied[0])])
})
