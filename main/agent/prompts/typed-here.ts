// Remembers which questions the user has typed on this computer. The stored chat is no proof: a stranger may have
// written it.
import { createHash } from 'node:crypto'
import type { StreamChatRequest } from '../../../bridge/ai'
import { readJson, resolveUserDataPath, updateJson } from '../../host'
import { messageText } from '../chat/system-rules'
import { typedAddressesOf } from './typed-addresses'
import { typedPathsOf } from './typed-paths'

const MAX_QUESTIONS = 5000

const filePath = () => resolveUserDataPath('typed-questions.json') // Backups leave this file out.

/** Returns the paths and addresses that the user has typed in this chat. */
export async function findTypedPlaces(request: StreamChatRequest) {
  const placesIn = (messages: StreamChatRequest['messages']) => {
    const part = { ...request, messages }
    return { typedPaths: typedPathsOf(part), typedAddresses: typedAddressesOf(part) }
  }
  const questions = request.messages.filter((message) => message?.role === 'user')
  // Only questions that name a path or an address need to be remembered.
  const naming = questions.filter((question) =>
    Object.values(placesIn([question])).some(({ length }) => length),
  )
  const newest = naming.find((question) => request.isTyped && question === request.messages.at(-1))
  const digestOf = ({ content }: (typeof naming)[number]) =>
    createHash('sha256')
      .update(`${request.signalId}\n${messageText(content)}`)
      .digest('base64url')
      .slice(0, 16)
  if (newest && request.signalId) await remember(digestOf(newest))
  const known = naming.length ? await readDigests() : []
  return placesIn(naming.filter((question) => question === newest || known.includes(digestOf(question))))
}

const readDigests = async (): Promise<string[]> => {
  // readJson has moved a damaged file out of the way.
  const stored = await readJson<unknown>(filePath(), []).catch(() => [])
  return Array.isArray(stored) ? stored : []
}

async function remember(digest: string) {
  const known = await readDigests()
  if (known.includes(digest)) return
  await updateJson<string[]>(filePath(), [], (digests) => [...digests, digest].slice(-MAX_QUESTIONS))
}
