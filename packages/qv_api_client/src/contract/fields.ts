import { oneOf, only, type ReadBy, text, textUpTo } from '@quavella/qutils/codecs'

/** The id of a project, an instrument, a journal entry … as apps and the service make them. */
export const id = only(text, 'an id', (value) => /^[A-Za-z0-9_-]{1,64}$/.test(value))

/** Of names, titles and whatever else is one line. */
export const longestLine = 1000

/** A name, a title, a password … */
export const line = textUpTo(longestLine)

export const signinProvider = oneOf('googleplus', 'apple', 'facebook', 'microsoft')

export type SigninProvider = ReadBy<typeof signinProvider>
