import { day } from '@quavella/qutils/durations'
// The library needs it to be there first.
import 'reflect-metadata'
import { createPrivateKey, randomBytes, X509Certificate } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { BlockList, isIP } from 'node:net'
import { hostname } from 'node:os'
import { join } from 'node:path'
import {
  AuthorityKeyIdentifierExtension,
  BasicConstraintsExtension,
  ExtendedKeyUsage,
  ExtendedKeyUsageExtension,
  Extension,
  KeyUsageFlags,
  KeyUsagesExtension,
  Name,
  PemConverter,
  X509Certificate as ReadableCertificate,
  SubjectAlternativeNameExtension,
  SubjectKeyIdentifierExtension,
  X509CertificateGenerator,
} from '@peculiar/x509'
import type { Certificate } from '../settings/Settings.ts'
import { writeSecret } from '../storage/keepSecret.ts'

const algorithm = { name: 'ECDSA', namedCurve: 'P-256', hash: 'SHA-256' }

/** In days. Phones of Apple take no certificate that is good for more than 825. */
const life = { authority: 3650, certificate: 800 }

/** A certificate with its key, in one PEM text. */
type KeyedCertificate = string

/** Addresses that belong to nobody in the internet: networks at home and at school give them to their devices. */
const privateNetworks = [
  ['10.0.0.0', 8],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
  ['169.254.0.0', 16],
  ['100.64.0.0', 10],
] as const
const privateAddresses = new BlockList()
for (const [address, bits] of privateNetworks) privateAddresses.addSubnet(address, bits)

const isPrivate = (name: string): boolean => isIP(name) === 0 || privateAddresses.check(name)

/** ASN.1, for less than 256 bytes. */
const asn = (tag: number, content: Uint8Array) =>
  Buffer.concat([Buffer.from([tag, ...(content.length < 128 ? [] : [0x81]), content.length]), content])
const subtree = (tag: number, base: Uint8Array) => asn(0x30, asn(tag, base))
const localNames = subtree(0x82, Buffer.from('local'))
const subnet = (address: string, bits: number) => {
  const mask = Buffer.alloc(4)
  mask.writeUInt32BE((2 ** 32 - 2 ** (32 - bits)) >>> 0)
  return subtree(0x87, Buffer.concat([Buffer.from(address.split('.').map(Number)), mask]))
}

/** What an authority may vouch for: private addresses, and those of this machine that are none. */
const addressesFor = (names: readonly string[]): readonly Buffer[] => [
  ...privateNetworks.map(([address, bits]) => subnet(address, bits)),
  ...names.filter((name) => !isPrivate(name)).map((address) => subnet(address, 32)),
]

/**
 * Of all names, only those that end in ".local", and of all addresses only private ones and this machine's own. Nobody
 * who gets hold of the key can pass for a website with it.
 */
const localOnly = (names: readonly string[]) =>
  new Extension('2.5.29.30', true, asn(0x30, asn(0xa0, Buffer.concat([localNames, ...addressesFor(names)]))))

interface Order {
  readonly name: string
  readonly days: number
  /** It signs itself without one. */
  readonly issuer?: KeyedCertificate
  readonly extensions: readonly Extension[]
}

async function issue({ name, days, issuer, extensions }: Order): Promise<KeyedCertificate> {
  const { subtle } = crypto
  const { publicKey, privateKey } = await subtle.generateKey(algorithm, true, ['sign', 'verify'])
  const subject = new Name([{ CN: [name] }])
  const signer = issuer ? await readIssuer(issuer) : { name: subject, publicKey, signingKey: privateKey }
  const certificate = await X509CertificateGenerator.create({
    // Positive, whatever the first bit is.
    serialNumber: `01${randomBytes(15).toString('hex')}`,
    subject,
    issuer: signer.name,
    // A phone's clock may be behind.
    notBefore: new Date(Date.now() - day),
    notAfter: new Date(Date.now() + days * day),
    publicKey,
    signingKey: signer.signingKey,
    signingAlgorithm: algorithm,
    extensions: [
      ...extensions,
      await SubjectKeyIdentifierExtension.create(publicKey),
      await AuthorityKeyIdentifierExtension.create(signer.publicKey),
    ],
  })
  const key = PemConverter.encode(await subtle.exportKey('pkcs8', privateKey), 'PRIVATE KEY')
  return `${key}\n${certificate.toString('pem')}\n`
}

async function readIssuer(issuer: KeyedCertificate) {
  const { subjectName: name, publicKey } = new ReadableCertificate(new X509Certificate(issuer).raw)
  const key = createPrivateKey(issuer).export({ type: 'pkcs8', format: 'der' })
  return {
    name,
    publicKey,
    signingKey: await crypto.subtle.importKey('pkcs8', key, algorithm, false, ['sign']),
  }
}

const issueAuthority = (names: readonly string[]) =>
  issue({
    name: `Quavella Studio on ${hostname()}`.slice(0, 64),
    days: life.authority,
    extensions: [
      new BasicConstraintsExtension(true, 0, true),
      new KeyUsagesExtension(KeyUsageFlags.keyCertSign, true),
      localOnly(names),
    ],
  })

export const issueCertificate = (issuer: KeyedCertificate, names: readonly string[]) =>
  issue({
    name: 'Quavella Studio',
    days: life.certificate,
    issuer,
    extensions: [
      new BasicConstraintsExtension(false, undefined, true),
      new KeyUsagesExtension(KeyUsageFlags.digitalSignature, true),
      new ExtendedKeyUsageExtension([ExtendedKeyUsage.serverAuth]),
      new SubjectAlternativeNameExtension(
        names.map((value) => ({ type: isIP(value) ? ('ip' as const) : ('dns' as const), value })),
      ),
    ],
  })

/** Whether it is good for a while still. */
const isFresh = ({ validTo }: X509Certificate) => Date.parse(validTo) > Date.now() + 30 * day

/** Takes what a file holds, or puts something new in its place. */
async function keep(
  file: string,
  isGood: (certificate: X509Certificate) => boolean,
  make: () => Promise<KeyedCertificate>,
): Promise<KeyedCertificate> {
  const kept = existsSync(file) ? readFileSync(file, 'utf8') : undefined
  if (kept && isGood(new X509Certificate(kept))) return kept
  const made = await make()
  writeSecret(file, made)
  return made
}

/**
 * A certificate for these names, and the authority behind it. Phones trust that once, and go on doing so when the
 * machine gets another address.
 */
export async function keepCertificate(
  dataFolder: string,
  names: readonly string[],
): Promise<{ certificate: Certificate; authority: X509Certificate }> {
  const mayVouch = (kept: X509Certificate) =>
    isFresh(kept) && addressesFor(names).every((address) => kept.raw.includes(address))
  const issuer = await keep(join(dataFolder, 'phones-authority.pem'), mayVouch, () => issueAuthority(names))
  const authority = new X509Certificate(issuer)
  const isGood = (kept: X509Certificate) =>
    isFresh(kept) &&
    kept.verify(authority.publicKey) &&
    names.every((name) => (isIP(name) ? kept.checkIP(name) : kept.checkHost(name)))
  const pem = await keep(join(dataFolder, 'phones-certificate.pem'), isGood, () =>
    issueCertificate(issuer, names),
  )
  return { certificate: { cert: pem, key: pem }, authority }
}
