import { ignored } from '@quavella/qutils/promises'

/** Answers a service by the name of its type. It is built when somebody asks for it for the first time. */
export type Get<Services> = <Name extends keyof Services>(name: Name) => Promise<Services[Name]>

/** How each service of a family is made. What it needs it asks for through the `get` that it is given. */
export type Factories<Family, Services> = {
  readonly [Name in keyof Family]: (get: Get<Services>) => Family[Name] | Promise<Family[Name]>
}

const end = (service: unknown) => (service as { dispose?(): unknown } | undefined)?.dispose?.()

/** Every service of the app, each made once. */
export class ServiceContainer<Services extends object> {
  private readonly factories = new Map<keyof Services, (get: Get<Services>) => unknown>()
  private readonly results = new Map<keyof Services, Promise<unknown>>()
  /** What each service has asked for so far. */
  private readonly needs = new Map<keyof Services, (keyof Services)[]>()
  private isDisposed = false

  /** Each service stands in one family only. */
  register<Family extends Partial<Services>>(family: Factories<Family, Services>): this {
    for (const name of Object.keys(family) as (keyof Services & keyof Family)[]) {
      if (this.factories.has(name)) throw new Error(`${String(name)} is registered twice`)
      this.factories.set(name, family[name])
    }
    return this
  }

  /** Whoever asks while the service is being built waits for that. After a failure the next one has it built anew. */
  readonly get: Get<Services> = <Name extends keyof Services>(name: Name) =>
    (this.results.get(name) ?? this.begin(name)) as Promise<Services[Name]>

  /** Ends the services that have a `dispose`, also those that are still being built. No others are built any more. */
  dispose(): void {
    this.isDisposed = true
    for (const result of this.results.values()) void ignored(result.then(end))
  }

  private begin(name: keyof Services): Promise<unknown> {
    const result = this.build(name)
    this.results.set(name, result)
    result.catch(() => this.results.delete(name))
    return result
  }

  private async build(name: keyof Services): Promise<unknown> {
    if (this.isDisposed) throw new Error(`Nobody needs ${String(name)} any more`)
    const factory = this.factories.get(name)
    if (!factory) {
      const known = [...this.factories.keys()].sort().join(', ')
      throw new Error(`Nothing makes ${String(name)}. Registered are ${known}.`)
    }
    const needs: (keyof Services)[] = []
    this.needs.set(name, needs)
    return factory((needed) => {
      needs.push(needed)
      const circle = this.findChain(needed, name)
      // They would wait for each other for ever.
      if (circle)
        return Promise.reject(new Error(`Services need each other: ${[name, ...circle].join(' → ')}`))
      return this.get(needed)
    })
  }

  /** The services through which the first one needs the last one. */
  private findChain(first: keyof Services, last: keyof Services): (keyof Services)[] | undefined {
    if (first === last) return [last]
    for (const next of this.needs.get(first) ?? []) {
      const rest = this.findChain(next, last)
      if (rest) return [first, ...rest]
    }
    return undefined
  }
}
