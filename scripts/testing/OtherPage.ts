import { setTimeout as wait } from 'node:timers/promises'

/** What every driver of a browser can do, however it is told. */
export interface Driver {
  open(address: string): Promise<void>
  reload(): Promise<void>
  /** Runs the text of a function in the page, which answers with text. */
  call(script: string): Promise<string>
  /** What fingers and keys do, as WebDriver describes it. */
  act(source: object): Promise<void>
}

interface Spot {
  readonly x: number
  readonly y: number
}

/** Runs in the page: the middle of what has this test id, label or text, once a finger can reach it there. */
async function findSpot(name: string): Promise<Spot> {
  const look = () => {
    for (const element of document.querySelectorAll<HTMLElement>('button, input, [data-testid]')) {
      if (![element.dataset.testid, element.ariaLabel, element.textContent.trim()].includes(name)) continue
      element.scrollIntoView({ block: 'nearest' })
      const { left, top, width, height } = element.getBoundingClientRect()
      const spot = { x: Math.round(left + width / 2), y: Math.round(top + height / 2) }
      // Through some, such as the names of tracks, the finger reaches what lies below.
      const isPassed = getComputedStyle(element).pointerEvents === 'none'
      if (isPassed || element.contains(document.elementFromPoint(spot.x, spot.y))) return spot
    }
    return undefined
  }
  const end = performance.now() + 40_000
  for (let last = look(); performance.now() < end; ) {
    // A touch that comes sooner is not meant for what has just come under the finger.
    await new Promise((resolve) => setTimeout(resolve, 600))
    const spot = look()
    if (spot && spot.x === last?.x && spot.y === last.y) return spot
    last = spot
  }
  throw new Error(`Nothing here is called ${name}: ${document.body.textContent}`)
}

/** A page in a browser that Playwright can't lead. */
export class OtherPage {
  private readonly driver: Driver

  constructor(driver: Driver) {
    this.driver = driver
  }

  open(address: string): Promise<void> {
    return this.driver.open(address)
  }

  reload(): Promise<void> {
    return this.driver.reload()
  }

  /** The function knows nothing but what it is given. */
  async evaluate<Result, Given = undefined>(
    run: (given: Given) => Result | Promise<Result>,
    given?: Given,
  ): Promise<Result> {
    const script = `async () => JSON.stringify(await (${run})(${JSON.stringify(given)})) ?? 'null'`
    return JSON.parse(await this.driver.call(script))
  }

  /** Puts a finger on what has this test id, label or text. Gives the way to lift it. */
  async hold(name: string): Promise<() => Promise<void>> {
    const spot = await this.evaluate(findSpot, name)
    const touch = (...actions: readonly object[]) =>
      this.driver.act({ type: 'pointer', id: name, parameters: { pointerType: 'touch' }, actions })
    await touch({ type: 'pointerMove', duration: 0, ...spot }, { type: 'pointerDown', button: 0 })
    return () => touch({ type: 'pointerUp', button: 0 })
  }

  async press(name: string): Promise<void> {
    const lift = await this.hold(name)
    await wait(50)
    await lift()
  }

  async type(text: string): Promise<void> {
    const actions = [...text].flatMap((value) => ['keyDown', 'keyUp'].map((type) => ({ type, value })))
    await this.driver.act({ type: 'key', id: 'keyboard', actions })
  }
}
