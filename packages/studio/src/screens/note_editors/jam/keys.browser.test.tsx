/*
 * Plays the piano and drum layouts in a browser, by touch, keyboard and click, and checks which
 * notes start and stop. Most tests open a small harness that writes down each call, then compare
 * what one step of the fingers added. Fingers stay where a step left them, so the order of steps
 * matters.
 */
import { Pitch } from '@quavella/qpitch/Pitch'
import { useState } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { pitchesOf } from '../../../song/note_entry/note_scale.ts'
import { type Finger, fingers, middleOf, swipe } from '../../../testing/fingers.ts'
import { DrumLayout } from './DrumLayout.tsx'
import { PianoLayout } from './PianoLayout.tsx'
import type { Notes } from './PlayingFingers.ts'

const keysFrom = (startOctave: number) => pitchesOf('pentatonic', { startOctave, octaves: 2 })

/** Two octaves from C3, or sixteen pads. */
async function openKeys({ isDrums = false } = {}) {
  // `C3` is a key struck, `~D3` one reached by sliding, `-C3` one that ends.
  const heard: string[] = []
  const sounding = new Set<Pitch>()
  function Keys({ startOctave = 5 }) {
    const [activePitches, show] = useState<ReadonlySet<Pitch>>(new Set())
    const notes: Notes = {
      startNote(pitch, { fromDrag } = { fromDrag: false }) {
        heard.push(fromDrag ? `~${pitch}` : `${pitch}`)
        // React skips a render when it gets the same Set again, hence the copy. `sounding` itself
        // can be read before any render.
        show(new Set(sounding.add(pitch)))
      },
      stopNote(pitch) {
        heard.push(`-${pitch}`)
        sounding.delete(pitch)
        show(new Set(sounding))
      },
    }
    return (
      <div style={{ position: 'fixed', inset: '0 auto auto 0', width: 360, height: 400 }}>
        {isDrums ? (
          <DrumLayout notes={notes} activePitches={activePitches} />
        ) : (
          <PianoLayout pitches={keysFrom(startOctave)} notes={notes} activePitches={activePitches} />
        )}
      </div>
    )
  }
  const screen = await render(<Keys />)
  const on = (name: string): Finger => middleOf(screen.getByTestId(name).element())
  // Places go by finger: `undefined` lifts that one, and no places lift all. Returns only what
  // this step caused.
  const hear = async (...places: readonly (Finger | undefined)[]) => {
    heard.length = 0
    await fingers(...places)
    return heard.join(' ')
  }
  return { hear, heard, on, screen, Keys, sounding }
}

test('fingers play together, slide, and share a key', async () => {
  const { hear, on, screen } = await openKeys()
  expect(await hear(on('C3'), on('E4'))).toBe('C3 E4')
  await expect.element(screen.getByTestId('E4')).toHaveAttribute('data-active')
  expect(await hear(on('D3'), on('E4'))).toBe('-C3 ~D3')
  // The first finger already holds D3, so the second only ends E4; D3 sounds on until both are
  // gone.
  expect(await hear(on('D3'), on('D3'))).toBe('-E4')
  expect(await hear(undefined, on('D3'))).toBe('')
  expect(await hear()).toBe('-D3')
})

test('a gap holds the note, the edge ends it, and a finger from beside the keys plays none', async () => {
  const { hear, on, screen } = await openKeys()
  const { right, bottom } = screen.getByTestId('C4').element().getBoundingClientRect()
  const gap: Finger = [right + 1, bottom + 2]
  await hear(on('C4'))
  expect(await hear(gap)).toBe('')
  expect(await hear(on('D4'))).toBe('-C4 ~D4')
  // 450 lies below the keyboard, which is 400 high. That finger is forgotten, so its way back to
  // D4 stays silent.
  expect(await hear([200, 450])).toBe('-D4')
  expect(await hear(on('D4'))).toBe('')
  await hear()
  expect(await hear(gap)).toBe('')
  expect(await hear(on('D4'))).toBe('')
  await hear()
})

test('nothing hangs when keys go, when the app loses the focus, or when all closes', async () => {
  const { hear, on, screen, Keys, sounding } = await openKeys()
  await hear(on('C3'), on('C4'))
  await screen.rerender(<Keys startOctave={6} />)
  // From octave 6 the keys begin with C4: C3 must end, while C4 is in both sets and sounds on. The
  // effect runs after the render, hence the poll.
  await expect.poll(() => [...sounding]).toEqual([Pitch.C4])
  window.dispatchEvent(new Event('blur'))
  expect(sounding.size).toBe(0)
  await hear()
  await hear(on('C4'))
  expect(sounding.size).toBe(1)
  await screen.unmount()
  expect(sounding.size).toBe(0)
  await hear()
})

test('a tap right after a quick slide over the keys presses what it lands on', async () => {
  const { on, heard } = await openKeys()
  const button = document.body.appendChild(document.createElement('button'))
  onTestFinished(() => button.remove())
  Object.assign(button.style, {
    position: 'fixed',
    top: '420px',
    left: '20px',
    width: '40px',
    height: '40px',
  })
  const press = vi.fn()
  button.addEventListener('click', press)
  await swipe([on('C3'), on('D3'), on('E3'), on('G3'), on('A3')])
  // A tap and one slide give four entries at most, such as `C3 -C3 ~D3 -D3`, so more proves at
  // least two slides.
  expect(heard.length).toBeGreaterThan(4)
  await fingers(middleOf(button))
  await fingers()
  await expect.poll(() => press.mock.calls.length, { timeout: 1000 }).toBe(1)
})

test('two fingers take turns on a pad, which they do not leave', async () => {
  const { hear, on } = await openKeys({ isDrums: true })
  expect(on('C1')[1]).toBeGreaterThan(on('E1')[1])
  expect(await hear(on('C1'))).toBe('C1')
  // The second finger takes the pad over; from then on neither a move nor a lift of the first is
  // heard.
  expect(await hear(on('C1'), on('C1'))).toBe('-C1 C1')
  expect(await hear(on('D1'), on('C1'))).toBe('')
  expect(await hear(undefined, on('C1'))).toBe('')
  expect(await hear()).toBe('-C1')
})

test('without a finger, arrows lead from key to key, and a key sounds while Space is held', async () => {
  const { heard, screen, sounding } = await openKeys()
  // Focus enters on C4, the first key of the top row; right is D4, down is D3, and the second down
  // finds no lower row.
  await userEvent.keyboard('{Tab}{ArrowRight}{ArrowDown}{ArrowDown}')
  await expect.element(screen.getByRole('button', { name: 'D3' })).toHaveFocus()
  // Space repeats and stays down while the focus moves on; its release must still end D3, where it
  // was pressed, not E3.
  await userEvent.keyboard('{ >3}{ArrowRight}{Enter>}')
  expect([...sounding]).toEqual([Pitch.D3, Pitch.E3])
  await userEvent.keyboard('{/ }{/Enter}')
  expect(heard).toEqual(['D3', 'E3', '-D3', '-E3'])
  // So a screen reader presses.
  const key = screen.getByRole('button', { name: 'C4' }).element() as HTMLElement
  // A click without pointer or key events has no release, so the key has to end the note by
  // itself.
  key.click()
  await expect.poll(() => heard.slice(4)).toEqual(['C4', '-C4'])
})

// The sizes fit 2 pixels between pads: four across 390 give (390 - 6) / 4 = 96, four down 200 give
// 48.5, and sixteen in a row over 844 give (844 - 30) / 16 = 50.9. In the last, the height of 30
// is the limit.
test.each<[string, viewport: [number, number], room: number, size: number]>([
  ['an upright phone', [390, 844], 550, 96],
  ['a low upright window', [390, 400], 200, 48.5],
  ['a phone held sideways', [844, 390], 96, 50.9],
  ['a wide and low window', [800, 200], 30, 30],
])('on %s all pads are squares, and none is cut off', async (_, viewport, room, size) => {
  const before: typeof viewport = [window.innerWidth, window.innerHeight]
  await page.viewport(...viewport)
  onTestFinished(() => page.viewport(...before))
  const screen = await render(
    <div data-testid="room" style={{ position: 'fixed', inset: '0 0 auto', height: room }}>
      <DrumLayout notes={{ startNote() {}, stopNote() {} }} activePitches={new Set()} />
    </div>,
  )
  const element = screen.getByTestId('room').element()
  for (const pad of element.querySelectorAll('[data-pitch]')) {
    const { left, right, top, bottom, width, height } = pad.getBoundingClientRect()
    expect([width, height]).toEqual([expect.closeTo(size, 1), expect.closeTo(size, 1)])
    // The least distance to an edge of the room; a tenth of a pixel is left for rounding.
    expect(Math.min(left, top, viewport[0] - right, room - bottom)).toBeGreaterThan(-0.1)
  }
})

test('pads are called by their drums', async () => {
  const { heard, screen } = await openKeys({ isDrums: true })
  await userEvent.keyboard('{Tab}')
  await expect.element(screen.getByRole('button', { name: 'Bass drum' })).toHaveFocus()
  await userEvent.keyboard('{ArrowRight}{ }')
  await expect.element(screen.getByRole('button', { name: 'Snare', exact: true })).toHaveFocus()
  expect(heard).toEqual(['D1', '-D1'])
})
