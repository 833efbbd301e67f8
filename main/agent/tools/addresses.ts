// The rule for every web address that the model gives. A sentence in any document can make the model put the text of
// another one into an address, so tools open only what the user has written, with nothing added.
import { isRecord } from '../../../base/values'
import { PathEscapeError } from './paths'
import type { ToolContext } from './tool'

class UntypedAddressError extends Error {
  constructor(address: string) {
    super(
      `The user has not written this address in the chat, so it was not opened: ${address}. If it is needed, ask the user to write it.`,
    )
  }
}

/** Returns the addresses in the input of a tool. Throws for the first that the user has not written. */
export function requireTypedAddresses(input: unknown, { typedAddresses }: ToolContext): string[] {
  const addresses = addressesIn(input)
  const typed = new Set(typedAddresses.map(comparable))
  const other = addresses.find((address) => !typed.has(comparable(address)))
  if (other === undefined) return addresses
  throw /^file:/i.test(other) ? new PathEscapeError(other) : new UntypedAddressError(other)
}

/** Plugins only speak or translate the texts under these keys, so addresses in them are never opened. */
const PROSE_KEY = /(?:text|prompt)s?$/i
/** Values under these keys count as addresses even without "https://". */
const ADDRESS_KEY = /(?:ur[il]|link|href|host|endpoint|server|proxy)s?$/i
/** Browsers and Node.js also take "https:/host" and "https:host" for addresses of the web. */
const ADDRESS = /\b(?:https?:[\t\r\n]*|[a-z][a-z\d+.-]+:\/\/)\S+/gi

/** Returns the addresses in a value, at any depth. */
function addressesIn(value: unknown, key = ''): string[] {
  if (Array.isArray(value)) return value.flatMap((item) => addressesIn(item, key))
  if (isRecord(value)) return Object.entries(value).flatMap(([name, item]) => addressesIn(item, name))
  if (typeof value !== 'string' || !value.trim() || PROSE_KEY.test(key)) return []
  return ADDRESS_KEY.test(key) ? [value.trim()] : (value.match(ADDRESS) ?? [])
}

/** Two addresses count as equal when only one has "https://", or when they differ behind "#", which is never sent. */
function comparable(address: string): string {
  const full = /^https?:\/\//i.test(address) ? address : `https://${address}`
  if (!URL.canParse(full)) return address
  const { href, protocol } = new URL(full)
  return href.slice(protocol.length).replace(/#.*/s, '')
}
