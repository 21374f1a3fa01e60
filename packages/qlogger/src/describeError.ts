/** Chromium writes "    at run (file:1:2)", the other engines "run@file:1:2". */
const frame = /^ +at |@.*:\d+:\d+$/
/** Frames of libraries, of the platform and of the logger itself. */
const foreignFrame = /\/node_modules\/|\bnode:|\(<anonymous>\)|\(index \d+\)|\/qlogger\/src\/\w+\.ts\b/

/** The error's text and its stack, then the same for each cause. Never throws. */
export function describeError(error: unknown): string {
  const parts = new Map<unknown, string>()
  try {
    for (let cause = error; cause !== undefined && !parts.has(cause); cause = causeOf(cause)) {
      parts.set(cause, describeOne(cause))
    }
  } catch {
    parts.set(parts, 'an error without a text form')
  }
  return [...parts.values()].join('\nCaused by: ')
}

/** The frames of our own code, or all of them where there is none of ours. */
export function describeStack(stack = ''): string {
  const frames = stack.split('\n').filter((line) => frame.test(line))
  const ours = frames.filter((line) => !foreignFrame.test(line))
  return (ours.length > 0 ? ours : frames).join('\n')
}

/** A text may carry a printed stack of its own, as errors from elsewhere do. */
function describeOne(error: unknown): string {
  const text = String(error)
  const message = text.split('\n').filter((line) => !frame.test(line))
  const stack = describeStack(stackOf(error) ?? text)
  return [...message, stack].filter(Boolean).join('\n')
}

const stackOf = (error: unknown) => (error instanceof Error ? error.stack : undefined)
const causeOf = (error: unknown) => (error instanceof Error ? error.cause : undefined)
