/** Every browser has it that can read this. Some people have it switched off, or their device has for their safety. */
export const hasWebAssembly = (): boolean => 'WebAssembly' in globalThis

/**
 * What the app can't do without, and what only browsers of the last years have: the README names their versions. All
 * else has another way, or is asked for where it is used.
 */
export const hasAllItNeeds = (): boolean =>
  hasWebAssembly() &&
  'AudioContext' in globalThis &&
  'withResolvers' in Promise &&
  'groupBy' in Map &&
  'any' in AbortSignal &&
  CSS.supports('color', 'light-dark(red, red)')
