import { base64EncodeUrlSafe } from './Base64String.ts'

/** A new random (version 4) UUID. */
export function createUuid(): string {
  // `crypto.randomUUID` is missing on pages served over plain http.
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  bytes[6] = ((bytes[6] as number) & 0x0f) | 0x40
  bytes[8] = ((bytes[8] as number) & 0x3f) | 0x80
  const hex = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
  return [hex.slice(0, 8), hex.slice(8, 12), hex.slice(12, 16), hex.slice(16, 20), hex.slice(20)].join('-')
}

/** The UUID's bytes in 22 characters that may stand in an address. */
export function toUrlSafeUuid(uuid: string): string {
  if (!/^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i.test(uuid)) throw new TypeError(`Not a UUID: ${uuid}`)
  const digits = uuid.replaceAll('-', '').match(/../g) ?? []
  return base64EncodeUrlSafe(digits.map((pair) => Number.parseInt(pair, 16)))
}

/** The UUID, in small letters, whose form for addresses this is. None for any other text. */
export function fromUrlSafeUuid(text: string): string | undefined {
  if (!/^[\w-]{22}$/.test(text)) return undefined
  const bytes = atob(text.replaceAll('-', '/').replaceAll('_', '+'))
  const hex = Array.from(bytes, (byte) => byte.charCodeAt(0).toString(16).padStart(2, '0')).join('')
  return hex.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}
