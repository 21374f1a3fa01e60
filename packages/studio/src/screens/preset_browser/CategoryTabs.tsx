/*
 * Draws a row of tabs and, after layout, puts the underline below the label of the selected one
 * and scrolls the bar to centre it. The parent owns the selection; a click only reports the name.
 */
import { useLayoutEffect, useRef } from 'react'
import { scrollTo } from '../../ui/controls/scroll_utils.ts'
import { easeOutQuad } from '../../ui/motion/curves.ts'
import styles from './PresetBrowser.module.css'

interface Props {
  names: readonly string[]
  selected: string | undefined
  onSelect: (name: string) => void
}

/** The kinds in a list, with a line below the one that is in view. */
export function CategoryTabs({ names, selected, onSelect }: Props) {
  const bar = useRef<HTMLDivElement>(null)
  const line = useRef<HTMLSpanElement>(null)
  // False until the first placement, so the bar starts at its tab without an animation and glides
  // only for later changes.
  const isPlaced = useRef(false)
  // A name that isn't in the list gives -1 as well: no underline is rendered, and the effect below
  // returns early.
  const index = selected === undefined ? -1 : names.indexOf(selected)

  useLayoutEffect(() => {
    const tab = bar.current?.querySelector<HTMLElement>('[aria-selected="true"]')
    const text = tab?.querySelector('span')
    if (!bar.current || !line.current || !tab || !text) return
    // As laid out: on screen the panel may still be growing.
    const [start, width] = [tab.offsetLeft + text.offsetLeft, text.offsetWidth]
    line.current.style.width = `${width}px`
    line.current.style.translate = `${start}px`
    const { clientWidth, scrollWidth } = bar.current
    const middle = start + width / 2 - clientWidth / 2
    // Keeps the target within what can be scrolled: a label at 400, 40 wide, in a bar of 300 with
    // 500 of content asks for 270 and gets 200.
    const target = Math.min(Math.max(0, middle), scrollWidth - clientWidth)
    void scrollTo(bar.current, target, { side: 'scrollLeft', animate: isPlaced.current, curve: easeOutQuad })
    isPlaced.current = true
  }, [index, names])

  return (
    <div ref={bar} className={styles.tabs}>
      <div className={styles.tabRow} role="tablist">
        {names.map((name) => (
          <button
            key={name}
            type="button"
            role="tab"
            aria-selected={name === selected}
            className={styles.tab}
            onClick={() => onSelect(name)}
          >
            <span>{name}</span>
          </button>
        ))}
        {index >= 0 && <span ref={line} className={styles.underline} />}
      </div>
    </div>
  )
}
