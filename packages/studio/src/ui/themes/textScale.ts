import { takeOnTextSize } from '@quavella/acp_platform/takeOnTextSize'

const usualSize = 16

/** How large the user wants texts, where 1 is the usual size. What is painted takes another one from the next start on. */
export const textScale = 'document' in globalThis ? takeOnTextSize() / usualSize : 1
