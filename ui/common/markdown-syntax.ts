// The syntax of Markdown that is common to all texts: tables, tasks, strike-through and bare addresses, also beside Chinese,
// Japanese and Korean characters, between which there are no spaces.
import type { Code, Construct, Extension, State, TokenizeContext } from 'micromark-util-types'
import remarkCjkFriendly from 'remark-cjk-friendly'
import remarkCjkStrikethrough from 'remark-cjk-friendly-gfm-strikethrough'
import remarkGfm from 'remark-gfm'
import { isSentence } from './address-end'

declare module 'micromark-util-types' {
  interface TokenTypeMap {
    literalAutolink: 'literalAutolink'
    literalAutolinkHttp: 'literalAutolinkHttp'
    literalAutolinkWww: 'literalAutolinkWww'
  }
}

interface Parser {
  data(): { micromarkExtensions?: Extension[] }
}

const options = { singleTilde: false } // A single tilde stands between numbers, as in "3~5 days".

/** A plugin of remark. */
export function markdownSyntax(this: Parser) {
  remarkGfm.call(this as never, options)
  remarkCjkFriendly.call(this as never)
  remarkCjkStrikethrough.call(this as never, options)
  this.data().micromarkExtensions?.push({ text: addressInSentence })
}

/**
 * Reads an address that is followed by a sentence without a space. All other addresses are left to the parser, which would
 * take the sentence for a part of the address.
 */
const address: Construct = {
  name: 'addressInSentence',
  tokenize(effects, ok, nok) {
    let text = ''
    const untilSentence: Construct = {
      partial: true,
      tokenize(effects, ok, nok) {
        const inside: State = (code) => {
          if (code === null || code <= SPACE || code === LESS_THAN) return nok(code)
          const character = String.fromCharCode(code)
          if (isSentence(character, text)) return ok(code)
          text += character
          if (!isBeginning(text)) return nok(code)
          effects.consume(code)
          return inside
        }
        return inside
      },
    }
    let type: 'literalAutolinkHttp' | 'literalAutolinkWww' = 'literalAutolinkHttp'
    let rest = 0
    const start: State = (code) => {
      if (code === LETTER_W || code === SMALL_W) type = 'literalAutolinkWww'
      effects.enter('literalAutolink')
      effects.enter(type)
      return effects.check(untilSentence, beforeAddress, nok)(code)
    }
    const beforeAddress: State = (code) => {
      rest = withoutTrail(text).length
      return HAS_HOST.test(text) && !isInLink(this) ? inAddress(code) : nok(code)
    }
    const inAddress: State = (code) => {
      if (rest-- > 0) {
        effects.consume(code)
        return inAddress
      }
      effects.exit(type)
      effects.exit('literalAutolink')
      return ok(code)
    }
    return start
  },
  previous: (code: Code) => code === null || !/[a-z\d]/i.test(String.fromCharCode(code)),
}

const addressInSentence = Object.fromEntries([...'hHwW'].map((letter) => [letter.charCodeAt(0), address]))

const SPACE = 32
const LESS_THAN = 60
const LETTER_W = 87
const SMALL_W = 119

const BEGINNINGS = ['https://', 'http://', 'www.']
const isBeginning = (text: string) =>
  BEGINNINGS.some((one) => one.startsWith(text.toLowerCase()) || text.toLowerCase().startsWith(one))

const HAS_HOST = /^(?:https?:\/\/|www\.)[^/]/i

/** Removes signs at the end that belong to the sentence, such as a bracket that was opened before the address. */
function withoutTrail(text: string): string {
  const last = text.at(-1) ?? ''
  const isOpened = last === ')' && text.split('(').length >= text.split(')').length
  return /[!"'),.:;?\]*_~]/.test(last) && !isOpened ? withoutTrail(text.slice(0, -1)) : text
}

/** Links can't contain links. */
const isInLink = ({ events }: TokenizeContext) =>
  events.some(([, token]) => (token.type === 'labelLink' || token.type === 'labelImage') && !token._balanced)
