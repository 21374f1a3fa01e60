/** What browsers, workers and Node all offer beyond the language itself. */

declare const console: {
  log(...values: unknown[]): void
}

declare function setTimeout(run: () => void, milliseconds?: number): { readonly timer: unique symbol }
declare function clearTimeout(timer: ReturnType<typeof setTimeout> | undefined): void
declare function queueMicrotask(run: () => void): void

declare function btoa(bytes: string): string

declare const crypto: {
  getRandomValues<Values extends Uint8Array>(values: Values): Values
}

declare const performance: {
  now(): number
}
