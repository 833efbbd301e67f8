// The agent opens no web address but those that the user types.
import { uniq } from 'es-toolkit'
import type { StreamChatRequest } from '../../../bridge/ai'
import { typedTextsOf } from './typed-texts'

/** With or without "https://", up to a blank, a quotation mark or a Chinese sign. */
const ADDRESS =
  /(?:https?:\/\/|(?<![\w@/.-])(?=[\w-]+(?:\.[\w-]+)*\.[a-z]{2,}(?![\w@])))[^\s"'`“”‘’<>|，。；：！？、（）「」『』《》]+/giu

/** An address may end at any of these: a sentence goes on behind it, or the model leaves out the rest of the query. */
const POSSIBLE_END = /(?=[.,;:!?)\]}*_]+$)|[?&#]|(?<=[!-~])(?=\p{Script=Han}|[\u3040-\u30ff])/gu

/** Every way to read the addresses in the chat's questions. */
export const typedAddressesOf = (request: StreamChatRequest): string[] =>
  uniq(
    typedTextsOf(request)
      .flatMap((text) => text.match(ADDRESS) ?? [])
      .flatMap(readingsOf),
  )

const readingsOf = (address: string): string[] => [
  address,
  ...[...address.matchAll(POSSIBLE_END)].map(({ index }) => address.slice(0, index)),
]
