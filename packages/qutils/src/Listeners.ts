/** The listeners of one event. One that leaves during a call is not called any more. */
export class Listeners<Event = void> {
  private readonly listeners = new Set<(event: Event) => void>()

  /** Answers how to stop listening. */
  add(listener: (event: Event) => void): () => void {
    // A listener added twice is called twice, and each leaves for itself.
    const entry = (event: Event) => listener(event)
    this.listeners.add(entry)
    return () => this.listeners.delete(entry)
  }

  call(event: Event): void {
    for (const listener of this.listeners) listener(event)
  }
}
