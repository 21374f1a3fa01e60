import type { ReactNode } from 'react'

/** Closes the modal; without a result it counts as dismissed. */
export type CloseModal<Result> = (result?: Result) => void
type ModalContent<Result> = (close: CloseModal<Result>) => ReactNode

/** What to show; its kind decides how it is presented. Values can be shown again. */
export abstract class Modal<Result = void> {
  readonly content: ModalContent<Result>

  constructor(content: ModalContent<Result>) {
    this.content = content
  }

  /** For a screen that fills a phone. */
  static fullscreenForDevice<Result = void>(content: ModalContent<Result>, isTablet: boolean): Modal<Result> {
    return isTablet ? new Dialog(content) : new FullScreenSheet(content)
  }
}

export class FullScreenSheet<Result = void> extends Modal<Result> {}

/** A bottom sheet as high as its content. */
export class DynamicSizeSheet<Result = void> extends Modal<Result> {}

export class Dialog<Result = void> extends Modal<Result> {}

/** A dialog with a title and a row of call-to-action buttons. */
export class CtaDialog<Result = void> extends Modal<Result> {
  readonly title: ReactNode
  readonly actions: ModalContent<Result>

  constructor({
    title,
    content,
    actions,
  }: {
    title: ReactNode
    content: ModalContent<Result>
    actions: ModalContent<Result>
  }) {
    super(content)
    this.title = title
    this.actions = actions
  }
}
