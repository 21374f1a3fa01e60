/*
 * Drives the item and number wheels in a real browser with fingers, clicks, wheel events and keys,
 * and checks what is seen on screen and what a screen reader is told. Each test renders one wheel,
 * finds it by its slider role and compares positions, ARIA attributes or calls to the owner.
 * Turning takes time, so centring and the end of a turn are polled, while the effect of a key
 * press can be read right after it.
 */
import { formatterDb } from '@quavella/qparam/formatters'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { fingers, middleOf } from '../../testing/fingers.ts'
import { ItemScrollWheel } from './ItemScrollWheel.tsx'
import { NumericalScrollWheel } from './NumericalScrollWheel.tsx'
import { StandardScrollWheelItem } from './StandardScrollWheelItem.tsx'

const keys = ['C', 'D', 'E', 'F', 'G']

/**
 * Plays the owner: each reported change comes back to the wheel as its `value`, and the item equal
 * to it is drawn as selected.
 */
function KeyWheel({ onChangeEnd }: { onChangeEnd: (key: string) => void }) {
  const [value, setValue] = useState('D')
  return (
    <ItemScrollWheel
      aria-label="Key"
      style={{ width: 300 }}
      items={keys}
      value={value}
      defaultValue="C"
      itemWidth={40}
      onChanged={setValue}
      onChangeEnd={onChangeEnd}
      itemBuilder={(key) => <StandardScrollWheelItem selected={key === value} text={key} />}
    />
  )
}

test('an item wheel turns to what is dragged, tapped, typed and reset', async () => {
  const onChangeEnd = vi.fn()
  const screen = await render(<KeyWheel onChangeEnd={onChangeEnd} />)
  const wheel = screen.getByRole('slider', { name: 'Key' })
  const [x, y] = middleOf(wheel.element())
  const isCentred = (key: string) =>
    expect.poll(() => middleOf(screen.getByText(key, { exact: true }).element())[0]).toBeCloseTo(x, 0)
  await isCentred('D')

  // D lies at offset 1 × 40 = 40 and F at 3 × 40 = 120. The 80 pixels between them are the way
  // from the second finger position to the third.
  await fingers([x, y])
  await fingers([x - 20, y])
  await fingers([x - 100, y])
  // The finger pauses before it lifts, because a release with speed left in it could turn the
  // wheel on past F.
  await new Promise((resolve) => setTimeout(resolve, 60))
  await fingers()
  await expect.poll(() => onChangeEnd.mock.lastCall).toEqual(['F'])
  await isCentred('F')

  await screen.getByText('G').click()
  await expect.poll(() => onChangeEnd.mock.lastCall).toEqual(['G'])
  await isCentred('G')

  wheel.element().focus()
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}')
  // `Wheel.step` reports a change and its end within the same call, so the two presses have
  // already gone from G over F to E without any polling.
  expect(onChangeEnd.mock.lastCall).toEqual(['E'])
  await expect.element(wheel).toHaveAttribute('aria-valuetext', 'E')

  await wheel.dblClick()
  // A reset reports the default before the wheel has turned there, so only the position on the
  // next line has to be polled.
  expect(onChangeEnd.mock.lastCall).toEqual(['C'])
  await isCentred('C')
})

test('a long text widens all items, and stays on one line under the middle', async () => {
  const scales = ['Pentatonisk', 'Projektets tonart', 'Kromatisk']
  const screen = await render(
    <ItemScrollWheel
      aria-label="Scale"
      style={{ width: 300 }}
      items={scales}
      value="Kromatisk"
      defaultValue="Pentatonisk"
      itemWidth={92}
      onChanged={() => {}}
      itemBuilder={(scale) => <StandardScrollWheelItem selected={scale === 'Kromatisk'} text={scale} />}
    />,
  )
  const boxOf = (text: string) => screen.getByText(text).element().getBoundingClientRect()
  const [middle] = middleOf(screen.getByRole('slider').element())
  await expect.poll(() => middleOf(screen.getByText('Kromatisk').element())[0]).toBeCloseTo(middle, 0)
  // Equal heights show that the long text has not wrapped onto a second line.
  expect(boxOf('Projektets tonart').height).toBe(boxOf('Kromatisk').height)
  // The long text is the item just before the chosen one. In items that were too narrow it would
  // run into its neighbour.
  expect(boxOf('Projektets tonart').right).toBeLessThan(boxOf('Kromatisk').left)
})

test('each step of a wheel is spoken, also where its bubble shows whole numbers', async () => {
  const screen = await render(
    <NumericalScrollWheel
      aria-label="Volume"
      min={-20}
      max={6}
      step={0.1}
      decimals={0}
      continuous
      value={0}
      defaultValue={0}
      onChanged={() => {}}
    />,
  )
  const wheel = screen.getByRole('slider', { name: 'Volume' })
  wheel.element().focus()
  const spoken: unknown[] = []
  // The owner's value stays 0 here, yet the presses add up, because each one starts from the
  // wheel's own current value.
  for (const key of ['{ArrowLeft}', '{ArrowLeft}', '{PageUp}']) {
    await userEvent.keyboard(key)
    spoken.push(wheel.element().getAttribute('aria-valuetext'))
  }
  // An arrow moves one step of 0.1 and PageUp ten, so -0.2 becomes 0.8. With the bubble's zero
  // decimals the first two steps would sound alike.
  expect(spoken).toEqual(['-0.1', '-0.2', '0.8'])
})

test('the chosen value can say more than the ruler', async () => {
  const screen = await render(
    <NumericalScrollWheel
      aria-label="Volume"
      style={{ width: 300 }}
      min={-20}
      max={6}
      step={0.1}
      decimals={0}
      continuous
      value={-2.4}
      defaultValue={0}
      valueFormatter={formatterDb}
      onChanged={() => {}}
    />,
  )
  await expect.element(screen.getByText('-2.4 dB')).toBeVisible()
  // Labels stand ten ticks of 0.1 apart, so on whole numbers. -1 is 14 ticks or 98 pixels from the
  // middle, inside the 150 pixels of each half.
  await expect.element(screen.getByText('-1', { exact: true })).toBeInTheDocument()
  const wheel = screen.getByRole('slider', { name: 'Volume' })
  await expect.element(wheel).toHaveAttribute('aria-valuetext', '-2.4 dB')
})

test('a ruler holds only the labels in view, and its bubble tells the value', async () => {
  const onChangeEnd = vi.fn()
  const onChanged = vi.fn()
  const screen = await render(
    <NumericalScrollWheel
      aria-label="Fade"
      style={{ width: 300 }}
      min={0}
      max={10_800}
      step={0.1}
      decimals={1}
      continuous
      value={60}
      defaultValue={0}
      labelFormatter={(value) => (value === 60 ? 'a minute' : undefined)}
      onChanged={onChanged}
      onChangeEnd={onChangeEnd}
    />,
  )
  const wheel = screen.getByRole('slider', { name: 'Fade' })
  await expect.element(wheel).toHaveAttribute('aria-valuetext', 'a minute')
  await expect.element(screen.getByText('61.0')).toBeInTheDocument()
  // The whole ruler is 756,000 pixels long with a label every 70 pixels, over ten thousand in all,
  // while 300 pixels show about five.
  expect(wheel.element().querySelectorAll('span').length).toBeLessThan(20)
  const covered = [...wheel.element().querySelectorAll('[data-covered]')]
  expect(covered.map(({ textContent }) => textContent)).toEqual(['a minute'])

  // Each event turns 35 / 7 = 5 ticks of 0.1, which is 0.5: from 60 to 60.5 and on to 61.
  for (const deltaY of [35, 35]) {
    const turn = new WheelEvent('wheel', { deltaY, bubbles: true, cancelable: true })
    wheel.element().firstElementChild?.dispatchEvent(turn)
  }
  // Checked before the wheel rests, since a number wheel then reports its value once more.
  expect(onChanged.mock.calls).toEqual([[60.5], [61]])
  expect(onChangeEnd).not.toHaveBeenCalled()
  // Both events count as one gesture, with a single end.
  await expect.poll(() => onChangeEnd.mock.calls).toEqual([[61]])

  wheel.element().focus()
  await userEvent.keyboard('{End}')
  // At 10800 this label lies 70 pixels left of the middle, so the labels in the document have
  // moved along with the jump.
  await expect.element(screen.getByText('10799.0')).toBeInTheDocument()
  await expect.element(wheel).toHaveAttribute('aria-valuenow', '10800')
})
