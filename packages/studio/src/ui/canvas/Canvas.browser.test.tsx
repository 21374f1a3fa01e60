/*
 * Checks when a canvas paints and what is in its picture afterwards, in a real browser with real
 * frames. `renderCanvas` mounts one with a painter that is a mock, so tests can count its calls,
 * swap what it paints and read single pixels back. `changes` is how a test says that something has
 * to be painted anew. Since painting waits for a frame, each test lets frames pass before it
 * looks.
 */
import { Listeners } from '@quavella/qutils/Listeners'
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { displayClock } from '../motion/FrameClock.ts'
import { Canvas } from './Canvas.tsx'
import type { Painter } from './connectPainter.ts'

const nextFrame = () => new Promise(requestAnimationFrame)
/** Painting is the last thing before a frame is shown. */
const shownFrame = async () => {
  // Callbacks of a frame run before the browser has finished it. The timer after it fires once the
  // frame's other callbacks have had their turn.
  await nextFrame()
  await new Promise((resolve) => setTimeout(resolve))
}

async function renderCanvas() {
  // Only the left half is filled, so a pixel near the left edge shows whether this painter's
  // picture is there.
  const paint = vi.fn<Painter>((context, width, height, colors) => {
    context.fillStyle = colors.base.backgroundBase
    context.fillRect(0, 0, width / 2, height)
    return false
  })
  const changes = new Listeners()
  // By default the painter is the same function each time, so rendering again without other props
  // gives the canvas nothing new.
  const Frame = ({ width = 100, painter = paint as Painter }) => (
    <div style={{ width, height: 40 }}>
      <Canvas data-testid="canvas" paint={painter} changes={changes} />
    </div>
  )
  const screen = await render(<Frame />)
  await shownFrame()
  const canvas = screen.getByTestId('canvas').element() as HTMLCanvasElement
  // Counts in pixels of the bitmap, which no scaling of the context changes.
  const pixel = (x: number) => [...(canvas.getContext('2d')?.getImageData(x, 5, 1, 1).data ?? [])]
  // Clearing forgets the calls but keeps what the mock does. It waits for two frames, so a paint
  // too many in the second one is counted as well.
  const countPaints = async (act: () => unknown) => {
    paint.mockClear()
    await act()
    await shownFrame()
    await shownFrame()
    return paint.mock.calls.length
  }
  return { screen, Frame, canvas, pixel, paint, changes, countPaints }
}

// The scheme is set on the document, which the tests share, so it would carry over to the next
// one.
afterEach(() => document.documentElement.style.removeProperty('color-scheme'))

test('a canvas is painted once for each frame in which something changed, and not at rest', async () => {
  const { screen, Frame, paint, changes, countPaints } = await renderCanvas()
  expect(paint).toHaveBeenCalledOnce()
  expect(await countPaints(() => {})).toBe(0)
  expect(await countPaints(() => [changes.call(), changes.call()])).toBe(1)
  expect(await countPaints(() => screen.rerender(<Frame />))).toBe(0)
  expect(await countPaints(() => screen.rerender(<Frame width={60} />))).toBe(1)
  // The painter is told the size in CSS pixels, whatever the density of the screen.
  expect(paint.mock.lastCall?.slice(1, 3)).toEqual([60, 40])
  // `countPaints` counts only calls of `paint`, so this one is checked by itself.
  const other = vi.fn<Painter>()
  await countPaints(() => screen.rerender(<Frame width={60} painter={other} />))
  expect(other).toHaveBeenCalledOnce()
  await screen.unmount()
  expect(await countPaints(() => changes.call())).toBe(0)
})

test('a canvas that was hidden comes back with its picture', async () => {
  const { canvas, pixel } = await renderCanvas()
  const picture = pixel(5)
  // Without a box it has no size for two frames, which must not cost it the picture.
  canvas.style.display = 'none'
  await shownFrame()
  await shownFrame()
  canvas.style.removeProperty('display')
  await shownFrame()
  expect(pixel(5)).toEqual(picture)
})

test('what moves in a frame is painted in the same one', async () => {
  const { paint, changes } = await renderCanvas()
  const painted: number[] = []
  paint.mockImplementation(() => {
    // The timeline stands still during a frame, so equal times mean the same frame.
    painted.push(document.timeline.currentTime as number)
    return false
  })
  const moved = await new Promise<number>((resolve) => {
    // Two steps of one frame report a change, and still a single paint is expected, after both.
    displayClock.onNextFrame(() => changes.call())
    displayClock.onNextFrame((time) => {
      changes.call()
      resolve(time)
    })
  })
  await shownFrame()
  expect(painted).toEqual([moved])
})

test('what a painter changes is in its picture, and it says itself whether it has to paint on', async () => {
  const { paint, changes, countPaints } = await renderCanvas()
  // The painter answers true while frames are left: 1 drops to 0 and ends after one paint, 2 drops
  // to 1 and asks for a second. The change that it reports while painting must not add another.
  let frames = 1
  paint.mockImplementation(() => {
    changes.call()
    return --frames > 0
  })
  expect(await countPaints(() => changes.call())).toBe(1)
  frames = 2
  expect(await countPaints(() => changes.call())).toBe(2)
})

test('every paint starts on an empty canvas, in the colours of the theme', async () => {
  document.documentElement.style.colorScheme = 'light'
  const { canvas, pixel, paint, countPaints } = await renderCanvas()
  expect([canvas.width, canvas.height]).toEqual([100 * devicePixelRatio, 40 * devicePixelRatio])
  expect(pixel(5)).toEqual([0xf2, 0xf2, 0xf4, 255])
  // This paints for one call only and leaves out the left half. At a pixel ratio of 1, the doubled
  // rectangle covers 60 to 100, so pixel 95 has the dark colour. Pixel 5 is empty only if the
  // earlier picture was wiped.
  paint.mockImplementationOnce((context, _width, _height, colors) => {
    context.scale(2, 2)
    context.fillStyle = colors.base.backgroundBase
    context.fillRect(30, 0, 20, 20)
    return false
  })
  const darken = () => {
    document.documentElement.style.colorScheme = 'dark'
  }
  // Nobody calls `changes` here: the other scheme alone has to bring the paint.
  expect(await countPaints(darken)).toBe(1)
  expect([pixel(5), pixel(95)]).toEqual([
    [0, 0, 0, 0],
    [0x16, 0x16, 0x1b, 255],
  ])
})

test('a step that fails leaves the rest of its frame alone', async () => {
  const failures: string[] = []
  const listen = (event: ErrorEvent) => {
    event.preventDefault()
    failures.push(event.message)
  }
  window.addEventListener('error', listen)
  const { paint, changes } = await renderCanvas()
  // The failing step is registered before the one that reports a change, so the paint comes only
  // if the clock goes on after an error.
  displayClock.onNextFrame(() => {
    throw new Error('Oops')
  })
  displayClock.onNextFrame(() => changes.call())
  await shownFrame()
  await shownFrame()
  // One paint is from mounting, the other from the change in the frame that failed.
  expect(paint).toHaveBeenCalledTimes(2)
  expect(failures).toEqual(['Uncaught Error: Oops'])
  window.removeEventListener('error', listen)
})
