// Distinguishes the public web from this machine and local networks, which the links of foreign pages must not reach.
import { type LookupAddress, lookup } from 'node:dns'
import { lookup as lookUp } from 'node:dns/promises'
import { BlockList, isIP, type LookupFunction } from 'node:net'

/** 198.18.0.0/15 is left out, because proxies on the user's own computer give such addresses to public names. */
const NOT_PUBLIC = new BlockList()
for (const network of [
  ...['0.0.0.0/8', '10.0.0.0/8', '100.64.0.0/10', '127.0.0.0/8', '169.254.0.0/16', '172.16.0.0/12'],
  ...['192.0.0.0/24', '192.168.0.0/16', '224.0.0.0/3'],
  ...['::/127', 'fc00::/7', 'fe80::/10', 'ff00::/8'],
]) {
  const [start = '', bits] = network.split('/')
  NOT_PUBLIC.addSubnet(start, Number(bits), isIP(start) === 6 ? 'ipv6' : 'ipv4')
}

const isPublicIp = (address: string) => !NOT_PUBLIC.check(address, isIP(address) === 6 ? 'ipv6' : 'ipv4')

/** A name without a dot, or below a domain that only local networks have. */
const LOCAL_NAME = /^[^.]+\.?$|\.(?:localhost|local|lan|internal|home\.arpa)\.?$/i

/** Checks only the name itself. `lookUpPublic` checks the addresses that it resolves to. */
function isPublicName(hostname: string): boolean {
  const host = hostname.replace(/^\[|\]$/g, '')
  return isIP(host) ? isPublicIp(host) : !LOCAL_NAME.test(host)
}

export function requirePublicName({ hostname }: URL) {
  if (!isPublicName(hostname)) throw new Error(`${hostname} is not on the public web`)
}

/** One public address is enough, because an attacker could add a private one to the addresses of a public site. */
export async function isOnPublicWeb(url: string): Promise<boolean> {
  const { hostname } = new URL(url)
  if (!isPublicName(hostname)) return false
  const addresses = await lookUp(hostname, { all: true }).catch(() => [])
  return !addresses.length || addresses.some(({ address }) => isPublicIp(address))
}

/** A DNS lookup for agents that refuses private addresses, because a public name can resolve to one. */
export const lookUpPublic: LookupFunction = (hostname, options, callback) => {
  lookup(hostname, options, (error, found: string | LookupAddress[], family) => {
    const addresses = Array.isArray(found) ? found.map(({ address }) => address) : [found]
    const isPublic = error || addresses.every(isPublicIp)
    callback(isPublic ? error : new Error(`${hostname} is not on the public web`), found, family)
  })
}
