/*
 * Turns environment variables into one checked Settings object, or throws a SetupError whose
 * message says what to put right. readSettings reads the host names first, because the certificate
 * is checked against them, and fills in defaults at the end. Bad text is refused, not replaced by
 * a default. originOf later derives the public address from that object alone.
 */
import { createPrivateKey, X509Certificate } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { isIP } from 'node:net'
import { resolve } from 'node:path'
import { domainToASCII } from 'node:url'
import { SetupError } from './SetupError.ts'

/** PEM texts. */
export interface Certificate {
  readonly cert: string
  readonly key: string
}

export interface Settings {
  /** 0 takes any free port. */
  readonly port: number
  /** The names by which the service may be called. Letters and printed links lead to the first. */
  readonly hosts: readonly string[]
  /** With one, the service speaks https. */
  readonly certificate?: Certificate
  /** Addresses that may speak for others: what they say of a visitor, and of the name that was called, counts. */
  readonly proxies?: readonly string[]
  readonly dataFolder: string
  readonly appFolder: string
}

const root = resolve(import.meta.dirname, '../../../..')
const localNames = ['localhost', '127.0.0.1']

export const isLocalName = (name: string): boolean => localNames.includes(name)
export const isLocalAddress = (address: string): boolean => /^(::1|(::ffff:)?127\.[\d.]+)$/.test(address)

export function readSettings(environment: NodeJS.ProcessEnv): Settings {
  const { QUAVELLA_HOSTS, QUAVELLA_PROXY, QUAVELLA_DATA } = environment
  const hosts = listOf(QUAVELLA_HOSTS).map(readName)
  const certificate = readCertificate(environment, hosts)
  const proxies = listOf(QUAVELLA_PROXY).flatMap(readProxy)
  // Without names the fallback would be localhost, and originOf would lead visitors to their own
  // machines. The name check in readCertificate can't catch this, as it finds no stranger in an
  // empty list.
  if (hosts.length === 0 && (certificate || proxies.length > 0)) {
    throw new SetupError('Say in QUAVELLA_HOSTS by which name people call this studio.')
  }
  // Optional members are left out when there is nothing to say: originOf would take even an empty
  // proxies array for a proxy that speaks https.
  return {
    port: readPort(environment.QUAVELLA_PORT || '4400'),
    hosts: hosts.length > 0 ? hosts : localNames,
    ...(certificate && { certificate }),
    ...(proxies.length > 0 && { proxies }),
    dataFolder: resolve(root, QUAVELLA_DATA || 'data'),
    appFolder: resolve(root, 'packages/studio/dist'),
  }
}

/** Where the service itself says that it is, whatever a request says. */
export function originOf({ hosts, port, certificate, proxies }: Settings): string {
  if (proxies) return `https://${hosts[0]}`
  // The origin drops a port that is the scheme's default: 443 with a certificate disappears, 4400
  // stays.
  return new URL(`${certificate ? 'https' : 'http'}://${hosts[0]}:${port}`).origin
}

const listOf = (text = ''): string[] => text.split(/[\s,]+/).filter(Boolean)

function readPort(text: string): number {
  // Digits are tested first, since Number would also take "1e3" or "0x50". 65535 passes, 65536
  // doesn't.
  if (/^\d{1,5}$/.test(text) && Number(text) < 65_536) return Number(text)
  throw new SetupError(`QUAVELLA_PORT is "${text}", and not a number up to 65535.`)
}

function readName(text: string): string {
  // Gives lower case and punycode; what can't be converted comes back empty and fails the pattern
  // below. That has no colon, so IPv6 addresses fail too.
  const name = domainToASCII(text)
  if (/^[a-z\d_-]+(\.[a-z\d_-]+)*$/.test(name)) return name
  throw new SetupError(
    `"${text}" in QUAVELLA_HOSTS is no name: write it like studio.example.org, without https and port.`,
  )
}

function readProxy(text: string): string[] {
  const [address = '', bits, ...rest] = text.split('/')
  const longest = { 0: 0, 4: 32, 6: 128 }[isIP(address)] ?? 0
  const isRange =
    bits === undefined || (/^\d{1,3}$/.test(bits) && Number(bits) > 0 && Number(bits) <= longest)
  if (longest === 0 || !isRange || rest.length > 0) {
    throw new SetupError(
      `"${text}" in QUAVELLA_PROXY is no address: write it like 127.0.0.1, or a range like 172.18.0.0/16.`,
    )
  }
  // A proxy on this machine that is told to call "localhost" may take either.
  return isLocalAddress(address) ? ['127.0.0.1', '::1'] : [text]
}

function readFileOf(setting: string, path: string): string {
  try {
    return readFileSync(resolve(root, path), 'utf8')
  } catch (error) {
    throw new SetupError(`The file ${path} of ${setting} cannot be read (${(error as Error).message}).`)
  }
}

function readCertificate(environment: NodeJS.ProcessEnv, hosts: readonly string[]): Certificate | undefined {
  const { QUAVELLA_CERTIFICATE: certFile, QUAVELLA_CERTIFICATE_KEY: keyFile } = environment
  if (!certFile && !keyFile) return undefined
  if (!certFile || !keyFile) {
    throw new SetupError(
      'QUAVELLA_CERTIFICATE and QUAVELLA_CERTIFICATE_KEY go together: set both, or neither.',
    )
  }
  const cert = readFileOf('QUAVELLA_CERTIFICATE', certFile)
  const key = readFileOf('QUAVELLA_CERTIFICATE_KEY', keyFile)
  const certificate = understand(
    `${certFile} holds no certificate in PEM form`,
    () => new X509Certificate(cert),
  )
  // No passphrase is handed over, so an encrypted key throws here.
  const secret = understand(`${keyFile} holds no key in PEM form, or one with a password`, () =>
    createPrivateKey(key),
  )
  if (!certificate.checkPrivateKey(secret)) {
    throw new SetupError(`The key in ${keyFile} is not that of the certificate in ${certFile}.`)
  }
  if (Date.parse(certificate.validTo) < Date.now()) {
    throw new SetupError(`The certificate in ${certFile} ran out on ${certificate.validTo}.`)
  }
  // Numeric addresses and host names need different checks against the certificate. Local names
  // are passed over; the first other name that it doesn't cover goes into the message.
  const stranger = hosts.find(
    (name) => !isLocalName(name) && !(isIP(name) ? certificate.checkIP(name) : certificate.checkHost(name)),
  )
  if (stranger) {
    throw new SetupError(
      `The certificate in ${certFile} is not for "${stranger}", which QUAVELLA_HOSTS names.`,
    )
  }
  return { cert, key }
}

/**
 * Takes the reading as a function, so that what it throws is caught here and replaced by
 * `problem`.
 */
function understand<Result>(problem: string, read: () => Result): Result {
  try {
    return read()
  } catch {
    throw new SetupError(`${problem}.`)
  }
}
