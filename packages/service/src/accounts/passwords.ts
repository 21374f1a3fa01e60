import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'

const deriveKey = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt)
const keyLength = 32
const current = { cost: 2 ** 15, blockSize: 8, parallelization: 1 }

const derive = (password: string, salt: Buffer, cost: number) =>
  // Different ways to write the same letter make the same password.
  deriveKey(password.normalize('NFKC'), salt, keyLength, {
    ...current,
    cost,
    maxmem: 256 * current.blockSize * cost,
  })

/** Salted; holds the cost, so that it can be raised later. */
export async function hashPassword(password: string, cost = current.cost): Promise<string> {
  const salt = randomBytes(16)
  const key = await derive(password, salt, cost)
  return [cost, salt.toString('base64url'), key.toString('base64url')].join(' ')
}

/** Takes the same time when there is no hash to compare with. */
export async function isPassword(password: string, hash: string | null | undefined): Promise<boolean> {
  const [cost = '', salt = '', key = ''] = hash?.split(' ') ?? [String(current.cost)]
  const derived = await derive(password, Buffer.from(salt, 'base64url'), Number(cost))
  const expected = Buffer.from(key, 'base64url')
  return expected.length === derived.length && timingSafeEqual(derived, expected)
}
