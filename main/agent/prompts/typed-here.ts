// Remembers which paths and addresses the user has typed on this computer. The stored chat is no proof: a stranger may
// have written it.
import { createHash } from 'node:crypto'
import { mapValues, uniq } from 'es-toolkit'
import type { StreamChatRequest } from '../../../bridge/ai'
import { appLogger, readJson, resolveUserDataPath, updateJson } from '../../host'
import { typedAddressesOf } from './typed-addresses'
import { typedPathsOf } from './typed-paths'
import { pastedTextsOf, typedTextOf, UNTYPED_TEXT } from './typed-texts'

/** Each path and address counts several times, because it may end at several places. */
const MAX_PLACES = 20_000

/** Named after what earlier versions kept in it. Backups leave this file out. */
const filePath = () => resolveUserDataPath('typed-questions.json')

interface TypedPlaces {
  typedPaths: string[]
  typedAddresses: string[]
}

/** Returns the paths and addresses that the user has typed in this chat, and that its questions still name. */
export async function findTypedPlaces(request: StreamChatRequest): Promise<TypedPlaces> {
  const typed = await rememberTypedPlaces(request)
  const named = placesIn(request)
  const isAnyNamed = Object.values(named).some(({ length }) => length)
  const known = new Set(isAnyNamed ? await readDigests() : [])
  const isKnown = (place: string) => known.has(digestOf(request, place))
  return {
    typedPaths: uniq([...typed.typedPaths, ...named.typedPaths.filter(isKnown)]),
    typedAddresses: uniq([...typed.typedAddresses, ...named.typedAddresses.filter(isKnown)]),
  }
}

/** Returns what the last question opens, and remembers it for later questions of the chat. */
export async function rememberTypedPlaces(request: StreamChatRequest): Promise<TypedPlaces> {
  const typed = placesInLast(request)
  const digests = [...typed.typedPaths, ...typed.typedAddresses].map((place) => digestOf(request, place))
  if (digests.length && request.signalId) await remember(digests)
  return typed
}

const digestOf = ({ signalId }: StreamChatRequest, place: string) =>
  createHash('sha256').update(`${signalId}\n${place}`).digest('base64url').slice(0, 16)

const placesIn = (request: StreamChatRequest): TypedPlaces => ({
  typedPaths: typedPathsOf(request),
  typedAddresses: typedAddressesOf(request),
})

/** Returns what the user has typed into the last question, and each place that was pasted by itself. */
function placesInLast(request: StreamChatRequest): TypedPlaces {
  const { parts = [] } = request
  const placesInText = (content: string) => placesIn({ ...request, messages: [{ role: 'user', content }] })
  const { typedPaths, typedAddresses } = mapValues(placesInText(typedTextOf(parts)), (places) =>
    places.filter((place) => !place.includes(UNTYPED_TEXT)),
  )
  for (const pasted of pastedTextsOf(parts)) {
    const places = placesInText(pasted)
    // A sentence can begin with a path, so only the whole text counts. With ".." it could still lead to that path.
    if (places.typedPaths.includes(pasted) && !/[\\/]\.\.(?:[\\/]|$)/.test(pasted)) typedPaths.push(pasted)
    if (places.typedAddresses.includes(pasted)) typedAddresses.push(...places.typedAddresses)
  }
  return { typedPaths, typedAddresses }
}

const readDigests = async (): Promise<string[]> => {
  // readJson has moved a damaged file out of the way.
  const stored = await readJson<unknown>(filePath(), []).catch(() => [])
  return Array.isArray(stored) ? stored : []
}

async function remember(digests: string[]) {
  const known = new Set(await readDigests())
  if (digests.every((digest) => known.has(digest))) return
  await updateJson<string[]>(filePath(), [], (all) => uniq([...all, ...digests]).slice(-MAX_PLACES)).catch(
    (error) => appLogger.warn('[agent] typed places were not stored:', error),
  )
}
