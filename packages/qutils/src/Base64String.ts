/**
 * A few bytes as Base64 that may stand in an address. Stored ids have this form, in which "/" becomes "-"
 * and "+" becomes "_": the reverse of the usual one.
 */
export const base64EncodeUrlSafe = (bytes: Iterable<number>): string =>
  btoa(String.fromCharCode(...bytes))
    .replaceAll('/', '-')
    .replaceAll('+', '_')
    .replaceAll('=', '')
