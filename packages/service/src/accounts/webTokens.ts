const encode = (part: object) => Buffer.from(JSON.stringify(part)).toString('base64url')

interface Header {
  readonly alg: 'RS256' | 'HS256' | 'ES256'
  /** The name of the key, for readers who know several. */
  readonly kid?: string
}

/** A JSON Web Token. */
export function makeWebToken(header: Header, claims: object, sign: (content: Buffer) => Buffer): string {
  const content = `${encode({ ...header, typ: 'JWT' })}.${encode(claims)}`
  return `${content}.${sign(Buffer.from(content)).toString('base64url')}`
}
