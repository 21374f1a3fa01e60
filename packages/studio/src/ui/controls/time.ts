/** Minutes without an upper limit, and seconds as two digits: "1:05". */
export function formatTime(wholeSeconds: number): string {
  const seconds = ((wholeSeconds % 60) + 60) % 60
  return `${Math.floor(wholeSeconds / 60)}:${String(seconds).padStart(2, '0')}`
}
