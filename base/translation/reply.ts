// Reads the translations out of a chat model's reply, whole or while it arrives.

import { extractJSONFromText, parseJsonOrUndefined } from '../extract-json'
import { splitThinking } from '../thinking'
import { isRecord, textOf } from '../values'

export interface TranslatedItem {
  /** The text's position in the prompt. */
  index: number
  text: string
}

/**
 * Returns the translations by their position among the `count` requested texts. Missing and empty translations are left
 * out of the map. If the reply was cut off, its complete items are used.
 */
export function readTranslationReply(reply: string, count: number): Map<number, string> {
  const answer = splitThinking(reply).answer ?? ''
  const items = normalizeServiceTranslateResult(extractJSONFromText(answer))
  if (!items.length) createServiceTranslateStreamParser((item) => items.push(item)).push(answer)
  if (!items.length && count === 1) items.push({ index: 0, text: extractPlainTextFromResponse(answer) })
  const valid = items.filter(
    ({ index, text }) => text && Number.isInteger(index) && index >= 0 && index < count,
  )
  return new Map(valid.map(({ index, text }) => [index, text]))
}

const OPEN_TEXT_FIELD = /"(?:text|translation|translatedText)"\s*:\s*"((?:[^"\\]|\\[^u]|\\u[\da-f]{4})*)/i

/** Returns the received part of a single text's translation, so that it can be shown while it arrives. */
export function readPartialTranslation(reply: string): string {
  const answer = splitThinking(reply).answer ?? ''
  const [, field] = OPEN_TEXT_FIELD.exec(answer) ?? []
  return field === undefined
    ? extractPlainTextFromResponse(answer)
    : textOf(parseJsonOrUndefined(`"${field}"`))
}

/** Calls `onItem` for each object of the reply's array as soon as it is complete. Its text may be empty. */
export function createServiceTranslateStreamParser(onItem: (item: TranslatedItem) => void) {
  let reply = ''
  /** Undefined while it is, or may still become, an open block. */
  let thinking: string | undefined
  let scan = createItemScanner(onItem)

  return {
    push(delta: string) {
      reply += delta
      const mayEndThinking = /[>\n]/.test(delta)
      if (thinking !== undefined && !mayEndThinking) return scan(delta)
      const split = splitThinking(reply)
      if (split.answer === undefined) return
      if (split.thinking === thinking) return scan(delta)
      thinking = split.thinking
      scan = createItemScanner(onItem)
      scan(split.answer)
    },
  }
}

function createItemScanner(onItem: (item: TranslatedItem) => void) {
  let isInArray = false
  let isInString = false
  let isEscaped = false
  let depth = 0
  let object = ''

  function scan(character: string) {
    if (!isInArray) {
      isInArray = character === '['
      return
    }
    if (depth === 0 && character !== '{') return
    object += character
    if (isEscaped) isEscaped = false
    else if (isInString && character === '\\') isEscaped = true
    else if (character === '"') isInString = !isInString
    else if (!isInString && character === '{') depth++
    else if (!isInString && character === '}' && --depth === 0) endObject()
  }

  function endObject() {
    const entry = parseJsonOrUndefined(object)
    object = ''
    if (isRecord(entry) && typeof entry.index === 'number')
      onItem({ index: entry.index, text: textIn(entry) })
  }

  return (text: string) => {
    for (const character of text) scan(character)
  }
}

function normalizeServiceTranslateResult(value: unknown): TranslatedItem[] {
  const entries = isRecord(value) ? value.data : value
  if (!Array.isArray(entries)) return []
  return entries.flatMap((entry: unknown, position) => {
    if (typeof entry === 'string') return { index: position, text: entry.trim() }
    if (!isRecord(entry)) return []
    const index = Number(entry.index ?? position)
    return { index: Number.isFinite(index) ? index : position, text: textIn(entry) }
  })
}

const textIn = (entry: Record<string, unknown>) =>
  textOf(entry.text ?? entry.translation ?? entry.translatedText)

/** Doesn't match texts such as "[1] Melville" and "{v1} is small". */
const BEGINS_AS_JSON = /^(\[\s*([{"\]]|$)|\{\s*(["}]|$))/
const IS_BRACKETED = /^(\[[\s\S]*\]|\{[\s\S]*\})$/

/** For a single text, some models return only the translation, without JSON. */
function extractPlainTextFromResponse(reply: string): string {
  const fenced = /```(?:json|text)?\s*([\s\S]*?)```/i.exec(reply)?.[1]
  const content = (fenced ?? reply).trim()
  const value = parseJsonOrUndefined(content)
  if (typeof value === 'string') return value.trim()
  const isCutFence = content.startsWith('```')
  const holdsCutArray = /\[\s*\{\s*"/.test(content)
  return isCutFence || holdsCutArray || BEGINS_AS_JSON.test(content) || IS_BRACKETED.test(content)
    ? ''
    : content
}
