import { createContext, useContext } from 'react'

export const ModalTitleContext = createContext<string | undefined>(undefined)

/** The id for the heading that names the modal to screen readers; undefined outside a modal. */
export const useModalTitleId = (): string | undefined => useContext(ModalTitleContext)
