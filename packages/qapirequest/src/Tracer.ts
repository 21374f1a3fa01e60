/** One request as a trace shows it, from its first attempt to its end. */
export interface Span {
  setTag(name: string, value: string): void
  /** Marks the span as failed. */
  fail(error: unknown): void
  end(): void
}

export interface Tracer {
  startSpan(name: string): Span
}

const silentSpan: Span = { setTag() {}, fail() {}, end() {} }

/** Records nothing. */
export const noOpTracer: Tracer = { startSpan: () => silentSpan }
