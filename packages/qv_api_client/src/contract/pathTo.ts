type NameOf<Rest> = Rest extends `${infer Name}/${string}`
  ? NameOf<Name>
  : Rest extends `${infer Name}.${string}`
    ? NameOf<Name>
    : Rest

/** The names of the places in a route. */
export type ParameterOf<Path> = Path extends `${string}:${infer Rest}`
  ? NameOf<Rest> | ParameterOf<Rest>
  : never

/** One path segment for any text: an id that would climb the path is refused, since encoding leaves dots alone. */
function pathSegment(value: string | number): string {
  const segment = encodeURIComponent(value)
  if (segment === '' || segment === '.' || segment === '..')
    throw new RangeError(`Not a path segment: "${value}"`)
  return segment
}

/** Puts values in the places of a route such as "/api/stem/:id"; the service registers the same routes. */
export function pathTo<const Path extends string>(
  path: Path,
  values: Readonly<Record<ParameterOf<Path>, string | number>>,
): string {
  const texts: Readonly<Record<string, string | number>> = values
  return path.replace(/:(\w+)/g, (_, name: string) => pathSegment(texts[name] ?? ''))
}
