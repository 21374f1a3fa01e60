import { createElement, Fragment, type FunctionComponentElement, type ReactNode } from 'react'

/** Makes a link of its words; the screen decides how it looks and where it leads. */
export type LinkBuilder = (words: string) => ReactNode

export type RichText = FunctionComponentElement<{ children?: ReactNode }>

/** A text with links in it: its pieces in reading order. */
export const richText = (...pieces: ReactNode[]): RichText => createElement(Fragment, null, ...pieces)
