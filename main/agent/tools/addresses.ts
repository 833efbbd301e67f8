// The rule for every web address that the model gives. A sentence in any document can make the model put the text of
// another one into an address, so tools open only what the user has written, with nothing added.
import { mapValues } from 'es-toolkit'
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

/**
 * Returns the input with each address as the user has written it, and these addresses. Throws for the first that the
 * user has not written. The model's own text isn't used, because a program could read more in it than this comparison.
 */
export function withTypedAddresses<Input>(input: Input, { typedAddresses }: ToolContext) {
  const addresses: string[] = []
  const typedInput = mapAddresses(input, (address) => {
    const typed = findTyped(address, typedAddresses)
    addresses.push(typed)
    return typed
  }) as Input
  return { input: typedInput, addresses }
}

function findTyped(address: string, typedAddresses: readonly string[]): string {
  if (typedAddresses.includes(address)) return address
  const typed = typedAddresses.find((one) => comparable(one) === comparable(address))
  if (typed !== undefined) return SCHEME.test(typed) ? typed : `${address.match(SCHEME)?.[0] ?? ''}${typed}`
  throw /^file:/i.test(address) ? new PathEscapeError(address) : new UntypedAddressError(address)
}

/** Plugins only speak or translate the texts under these keys, so addresses in them are never opened. */
const PROSE_KEY = /(?:text|prompt)s?$/i
/** Values under these keys count as addresses even without "https://". */
const ADDRESS_KEY = /(?:ur[il]|link|href|host|endpoint|server|proxy)s?$/i
/** Browsers and Node.js also take "https:/host" and "https:host" for addresses of the web. */
const ADDRESS = /\b(?:https?:[\t\r\n]*|[a-z][a-z\d+.-]+:\/\/)\S+/gi

const SCHEME = /^https?:\/\//i

/** Changes the addresses in a value, at any depth. */
function mapAddresses(value: unknown, change: (address: string) => string, key = ''): unknown {
  if (Array.isArray(value)) return value.map((item) => mapAddresses(item, change, key))
  if (isRecord(value)) return mapValues(value, (item, name) => mapAddresses(item, change, name))
  if (typeof value !== 'string' || !value.trim() || PROSE_KEY.test(key)) return value
  return ADDRESS_KEY.test(key) ? change(value.trim()) : value.replace(ADDRESS, change)
}

/** Two addresses count as equal when only one has "https://", or when they differ behind "#", which is never sent. */
function comparable(address: string): string {
  const full = SCHEME.test(address) ? address : `https://${address}`
  if (!URL.canParse(full)) return address
  const { href, protocol } = new URL(full)
  return href.slice(protocol.length).replace(/#.*/s, '')
}
