/*
 * Follows the playhead by setting attributes and styles directly on the elements of the grid. Each
 * position becomes a beat within the region, which picks a column and the sounding notes; only
 * elements whose state differs from the last time are touched.
 */
import { roundToPrecision } from '@quavella/qutils/numbers'
import { type RefObject, useLayoutEffect } from 'react'
import type { Observable } from 'rxjs'
import type { StepLayout } from './StepLayout.ts'

/** Lights the step at the playhead and the notes that sound there, without a render. */
export function useStepLights(
  cells: RefObject<HTMLElement | null>,
  layout: StepLayout,
  positions: Observable<number>,
): void {
  useLayoutEffect(() => {
    // Relies on the order of the children: columns, notes, playhead.
    const [columns, notes, playhead] = (cells.current?.children ?? []) as HTMLElement[]
    if (!columns || !notes || !playhead) return
    const { region, cellLength } = layout
    let lit = new Set<Element | undefined>()

    const light = (elements: typeof lit) => {
      for (const element of lit) if (!elements.has(element)) element?.removeAttribute('data-lit')
      for (const element of elements) if (!lit.has(element)) element?.setAttribute('data-lit', '')
      lit = elements
    }
    const follow = (seconds: number) => {
      // Rounding keeps a tiny floating-point error from leaving the beat just short of a step's
      // start.
      const beat = roundToPrecision(region.tempo.positionToBeat(seconds) - region.startBeat)
      const isAt = (start: number, length: number) => start <= beat && beat < start + length
      const index = layout.columns.findIndex(({ start, length }) => isAt(start, length))
      // The elements must stand in the order of layout.notes, as the index links them.
      const sounding = layout.notes.flatMap(({ note, start }, place) =>
        isAt(start, note.length) ? notes.children[place] : [],
      )
      // Outside the region the index is -1, which gives undefined, and no column is lit.
      light(new Set([columns.children[index], ...sounding]))
      const column = layout.columns[index]
      playhead.hidden = !column || column.length < cellLength
      if (column) playhead.style.translate = `${layout.widthOf(column.start)}px`
    }
    const subscription = positions.subscribe(follow)
    return () => {
      // React did not set these attributes, so they must be cleared by hand.
      subscription.unsubscribe()
      light(new Set())
    }
  }, [cells, layout, positions])
}
