/** Turns the byte counts of a transfer into a fraction; silent while the total is unknown. */
export const toExternalProgressCallback =
  (callback: (fraction: number) => void) =>
  (count: number, total: number): void => {
    if (!(total > 0)) return
    try {
      callback(count / total)
    } catch {
      // A transfer goes on whatever its observer does.
    }
  }
