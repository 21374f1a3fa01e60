import type { RefObject } from 'react'
import styles from '../Timeline.module.css'
import type { Box } from './paintRegion.ts'

/**
 * Lights that sweep over what is still on its way: elements above the canvas, which the browser moves by itself.
 * Frames painted for them would keep a phone busy for as long as a song loads.
 */
export class Lights {
  private readonly layer: RefObject<HTMLElement | null>
  private readonly lights = new Map<string, HTMLElement>()
  private readonly lit = new Set<string>()

  constructor(layer: RefObject<HTMLElement | null>) {
    this.layer = layer
  }

  /** Lights a box in this colour, `#rrggbb`, until a frame doesn't ask for it. */
  shine(name: string, { x, y, width, height }: Box, strength: number, color = '#f7f7f7'): void {
    this.lit.add(name)
    const { style } = this.lights.get(name) ?? this.add(name)
    const shown = Math.max(width - 1, 1)
    style.transform = `translate(${x}px, ${y}px)`
    style.width = `${shown}px`
    style.height = `${height}px`
    style.borderRadius = `${Math.min(height / 8, shown / 2)}px`
    style.opacity = String(strength)
    style.setProperty('--light', `${color}4d`)
  }

  /** Nothing shines further down than `end`. */
  endFrame(end: number): void {
    if (this.lights.size === 0) return
    for (const [name, light] of this.lights) {
      if (this.lit.has(name)) continue
      light.remove()
      this.lights.delete(name)
    }
    this.lit.clear()
    if (this.layer.current) this.layer.current.style.height = `${end}px`
  }

  private add(name: string): HTMLElement {
    const light = document.createElement('div')
    light.className = styles.regionLight as string
    light.dataset.testid = 'region-light'
    // All sweep together, whenever they were lit.
    light.style.setProperty('--start', `${-performance.now()}ms`)
    this.lights.set(name, light)
    this.layer.current?.append(light)
    return light
  }
}
