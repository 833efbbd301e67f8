// Finds the web addresses that the user has typed. The agent may open no others.
import { uniq } from 'es-toolkit'
import type { StreamChatRequest } from '../../../bridge/ai'
import { typedTextsOf } from './typed-texts'

/** Matches an address with or without "https://", up to a blank, a quotation mark or Chinese punctuation. */
const ADDRESS =
  /(?:https?:\/\/|(?<![\w@/.-])(?=[\w-]+(?:\.[\w-]+)*\.[a-z]{2,}(?![\w@])))[^\s"'`“”‘’<>|，。；：！？、（）「」『』《》]+/giu

/**
 * An address may end at any of these places: the sentence may continue behind it, and the model may leave out the
 * query.
 */
const POSSIBLE_END = /(?=[.,;:!?)\]}*_]+$)|[?&#]|(?<=[!-~])(?=\p{Script=Han}|[\u3040-\u30ff])/gu

/** Returns every possible reading of the addresses in the chat's questions. */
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
