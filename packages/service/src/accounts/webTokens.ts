const encode = (part: object) => Buffer.from(JSON.stringify(part)).toString('base64url')

/** A JSON Web Token. */
export function makeWebToken(
  alg: 'RS256' | 'HS256',
  claims: object,
  sign: (content: Buffer) => Buffer,
): string {
  const content = `${encode({ alg, typ: 'JWT' })}.${encode(claims)}`
  return `${content}.${sign(Buffer.from(content)).toString('base64url')}`
}
