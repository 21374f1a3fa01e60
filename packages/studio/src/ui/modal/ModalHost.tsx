/*
 * Turns the list kept by `showModal` into Base UI drawers, one for an entry, dialogs included. An
 * entry arrives with `isOpen` true. `close` swaps it for a copy with `isOpen` false, the drawer
 * then plays its way out, and the completion callback takes the entry off the list. Removing it
 * sooner would unmount the drawer and cut that motion short.
 */
import { Drawer } from '@base-ui/react/drawer'
import { type CSSProperties, useEffect, useEffectEvent, useId, useSyncExternalStore } from 'react'
import { LocaleSettings } from '../../i18n/strings.ts'
import { ModalTitleContext } from '../controls/useModalTitleId.ts'
import { CtaDialog, DynamicSizeSheet, FullScreenSheet, type Modal } from './Modal.ts'
import styles from './ModalHost.module.css'
import { type ModalOptions, type ShownModal, shownModals } from './showModal.ts'

/**
 * A modal that is neither a sheet nor a `CtaDialog` gets the plain dialog style.
 */
const classOf = (modal: Modal<unknown>) => {
  if (modal instanceof FullScreenSheet) return styles.fullScreenSheet
  if (modal instanceof DynamicSizeSheet) return styles.dynamicSizeSheet
  return modal instanceof CtaDialog ? styles.ctaDialog : styles.dialog
}

/**
 * React adds no unit to custom properties, so 200 has to become '200px' here. A string such as
 * '50%' passes as it is, and an undefined limit leaves its property unset.
 */
const inPixels = (length: string | number | undefined) =>
  typeof length === 'number' ? `${length}px` : length

/** For the style sheet, which keeps every dialog within the screen. */
const limitsOf = ({
  minWidth,
  maxWidth,
  minHeight,
  maxHeight,
}: NonNullable<ModalOptions['dialogConstraints']>) =>
  ({
    '--min-width': inPixels(minWidth),
    '--max-width': inPixels(maxWidth),
    '--min-height': inPixels(minHeight),
    '--max-height': inPixels(maxHeight),
  }) as CSSProperties

/** Draws what `showModal` shows. The app has one, at its root. */
export function ModalHost() {
  // `read` gives the same array until `update` replaces it, which is how React tells that
  // something changed. Mutating the array in place would go unnoticed.
  const modals = useSyncExternalStore(shownModals.subscribe, shownModals.read)
  // An open modal writes its texts anew when the language changes.
  useSyncExternalStore(LocaleSettings.subscribe, LocaleSettings.getLocale)
  // Entries on their way out are skipped: with A open and B above it closing, A is already on top
  // and takes Escape again.
  const top = modals.findLast((entry) => entry.isOpen)
  return modals.map((entry) => <ModalView key={entry.id} entry={entry} isTop={entry === top} />)
}

function ModalView({ entry, isTop }: { entry: ShownModal; isTop: boolean }) {
  const { id, modal, options, close } = entry
  const { backgroundColor, dialogConstraints, useSafeArea = true, isPersistent = false } = options
  // The popup is labelled by this id. A `CtaDialog` heading gets it below; other content takes it
  // from the context.
  const titleId = useId()
  // Closed before it was ever drawn, it has no way out to complete.
  const dropUnseen = useEffectEvent(() => !entry.isOpen && shownModals.remove(id))
  // `void` drops the boolean, which React would otherwise take for a cleanup function.
  useEffect(() => void dropUnseen(), [])

  const isSheet = modal instanceof FullScreenSheet || modal instanceof DynamicSizeSheet
  return (
    <Drawer.Root
      open={entry.isOpen}
      onOpenChange={(_, details) => {
        // Closing without a result answers undefined, a dismissal. A modal underneath or a
        // persistent one refuses instead, and its entry stays open.
        if (isTop && !isPersistent) return close()
        details.cancel()
        // Else the browser takes Escape for a request to close something else.
        if (details.reason === 'escape-key') details.event.preventDefault()
      }}
      onOpenChangeComplete={(isOpen) => {
        // This also fires when the way in ends, so the flag has to be checked.
        if (!isOpen) shownModals.remove(id)
      }}
    >
      <Drawer.Portal>
        <Drawer.Backdrop className={styles.scrim} />
        <Drawer.Viewport className={isSheet ? styles.bottom : styles.centre}>
          <Drawer.Popup
            className={classOf(modal)}
            style={{
              ...(dialogConstraints && limitsOf(dialogConstraints)),
              ...(backgroundColor && { background: backgroundColor }),
            }}
            aria-labelledby={titleId}
            data-safe={useSafeArea || undefined}
            data-base-ui-swipe-ignore={!isSheet || isPersistent ? '' : undefined}
          >
            <ModalTitleContext value={titleId}>
              {modal instanceof CtaDialog ? (
                <>
                  <h2 id={titleId} className={styles.title}>
                    {modal.title}
                  </h2>
                  <div className={styles.text}>{modal.content(close)}</div>
                  <div className={styles.actions}>{modal.actions(close)}</div>
                </>
              ) : (
                modal.content(close)
              )}
            </ModalTitleContext>
          </Drawer.Popup>
        </Drawer.Viewport>
      </Drawer.Portal>
    </Drawer.Root>
  )
}
