import { Listeners } from '@quavella/qutils/Listeners'
import type { CSSProperties } from 'react'
import type { Modal } from './Modal.ts'

export interface ModalOptions {
  backgroundColor?: string
  /** The size limits of a `Dialog`; it never outgrows the screen. */
  dialogConstraints?: Pick<CSSProperties, 'minWidth' | 'maxWidth' | 'minHeight' | 'maxHeight'>
  /** Keeps a sheet clear of cut-outs and system bars. */
  useSafeArea?: boolean
  /** Only the content can close it: no tap outside, Escape, swipe or back. */
  isPersistent?: boolean
}

export interface ShownModal {
  readonly id: number
  readonly modal: Modal<unknown>
  readonly options: ModalOptions
  /** False while it leaves the screen. */
  readonly isOpen: boolean
  close(result?: unknown): void
}

const changes = new Listeners()
let shown: readonly ShownModal[] = []
let lastId = 0

function update(next: readonly ShownModal[]): void {
  shown = next
  changes.call()
}

/** The modals on screen, for the host that draws them: the last one is on top. */
export const shownModals = {
  subscribe: (listener: () => void) => changes.add(listener),
  read: () => shown,
  remove: (id: number) => update(shown.filter((entry) => entry.id !== id)),
}

export const isModalOpen = (): boolean => shown.some(({ isOpen }) => isOpen)

/** At once, or when the last open modal closes. */
export function afterModals(action: () => void): void {
  if (!isModalOpen()) {
    action()
    return
  }
  const stop = changes.add(() => {
    if (isModalOpen()) return
    stop()
    action()
  })
}

/** Shows a modal that its caller closes: `closed` answers as `showModal` does. */
export function openModal<Result>(modal: Modal<Result>, options: ModalOptions = {}) {
  const { promise: closed, resolve } = Promise.withResolvers<Result | undefined>()
  const id = ++lastId
  const close = (result?: Result) => {
    update(shown.map((entry) => (entry.id === id ? { ...entry, isOpen: false } : entry)))
    resolve(result)
  }
  update([...shown, { id, modal, options, isOpen: true, close } as ShownModal])
  return { close, closed }
}

/** Answers the value that the modal was closed with, or undefined when it was dismissed. */
export const showModal = <Result>(
  modal: Modal<Result>,
  options?: ModalOptions,
): Promise<Result | undefined> => openModal(modal, options).closed

/** Dismisses every modal, also those that only their content can close: none outlives the page that it was shown on. */
export function closeModals(): void {
  for (const entry of shown) if (entry.isOpen) entry.close()
}
