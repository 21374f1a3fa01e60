/** Log-ins in addresses and forms: tokens, codes for which a provider gives one, signatures, passwords. */
const secretField = /([?&#](?:jwt|code|sessionData|sig|\w*token|\w*password)=)[^&#\s]+/gi

/** The text with "***" in place of the secrets that its addresses and forms carry. */
export const maskSecrets = (text: string): string => text.replace(secretField, '$1***')
