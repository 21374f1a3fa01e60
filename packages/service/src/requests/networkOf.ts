import { isIPv6 } from 'node:net'

/**
 * By what attempts are counted. Whoever has one IPv6 address has countless others: a line at home often gets all that
 * begin with the same 56 bits, which are three groups and a half.
 */
export function networkOf(ip: string): string {
  // An IPv4 address may come in the form of an IPv6 one.
  if (!isIPv6(ip) || ip.includes('.')) return ip
  const [start = [], end = []] = ip.split('::').map((part) => part.split(':').filter(Boolean))
  const zeros = Array.from({ length: 8 - start.length - end.length }, () => '0')
  const [first, second, third, fourth = ''] = [...start, ...zeros, ...end]
  return [first, second, third, (Number.parseInt(fourth, 16) >> 8).toString(16)].join(':')
}
