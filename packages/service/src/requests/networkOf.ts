import { isIPv6 } from 'node:net'

/** By what attempts are counted: whoever has one IPv6 address has all that begin with the same four groups. */
export function networkOf(ip: string): string {
  // An IPv4 address may come in the form of an IPv6 one.
  if (!isIPv6(ip) || ip.includes('.')) return ip
  const [start = [], end = []] = ip.split('::').map((part) => part.split(':').filter(Boolean))
  const zeros = Array.from({ length: 8 - start.length - end.length }, () => '0')
  return [...start, ...zeros, ...end].slice(0, 4).join(':')
}
