// Builds the prompt with which a chat model translates a list of texts.
import { MARK_INSTRUCTION, marksIn, PHRASE_INSTRUCTION, PHRASE_MARK } from './marks'

export interface TranslationInstructions {
  /** A language code or name, which is passed to the model unchanged. */
  target: string
  /** A language code or name, or "auto". */
  source: string
  /** From `buildTranslationConstraints`. */
  constraints: string
}

export const TRANSLATION_TEMPERATURE = 0.1
/** The length of the JSON around a text. */
const ITEM_OVERHEAD_CHARS = 24

/** The texts are numbered from 0 in their order; `readTranslationReply` returns them under these numbers. */
export function buildTranslationPrompt(
  texts: readonly string[],
  { target, source, constraints }: TranslationInstructions,
): { system: string; user: string } {
  const sourceSentence =
    source === 'auto'
      ? 'Detect the source language automatically.'
      : `The source language is ${source}. Do not auto-detect a different source language.`
  const hasMarks = texts.some((text) => marksIn(text).length)
  const hasPhrases = texts.some((text) => text.search(PHRASE_MARK) >= 0)
  const allConstraints = [constraints, hasMarks && MARK_INSTRUCTION, hasPhrases && PHRASE_INSTRUCTION]
    .filter(Boolean)
    .join('\n\n')
  const user = [
    `Translate the \`text\` field of each object in the input JSON array into ${target}.`,
    sourceSentence,
    allConstraints && `Additional constraints:\n${allConstraints}`,
    'Strict rules:',
    '1. Return only a JSON array—no Markdown fences or commentary.',
    '2. Output length must match input; preserve order.',
    '3. Each item must be {"index": number, "text": "<translation>"}.',
    '4. Example: [{"index":0,"text":"..."},{"index":1,"text":"..."}].',
    '5. When streaming, emit complete objects in order; do not emit broken partial JSON.',
    'Input:',
    JSON.stringify(texts.map((text, index) => ({ index, text }))),
  ]
  return {
    system: `You are a professional translation assistant. Output only valid JSON. Target language: ${target}. ${sourceSentence}`,
    user: user.filter(Boolean).join('\n'),
  }
}

export function buildTranslationConstraints(options: {
  prompt?: string
  glossary?: string
  useGlossary?: boolean
}): string {
  const glossary = options.useGlossary === false ? '' : (options.glossary ?? '')
  const terms = glossary
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  const glossaryBlock = [
    'Terminology glossary:',
    ...terms.map((term) => `- ${term}`),
    'When the source matches these terms, prefer the mapped target translation and keep terminology consistent.',
  ].join('\n')
  return [options.prompt?.trim(), terms.length ? glossaryBlock : ''].filter(Boolean).join('\n\n')
}

/** Keeps the order. An item longer than the budget is a batch of its own. */
export function splitTranslateInputsByChars<Item extends { text: string }>(
  items: readonly Item[],
  budgetChars: number,
): Item[][] {
  const batches: Item[][] = []
  let used = 0
  for (const item of items) {
    const cost = item.text.length + ITEM_OVERHEAD_CHARS
    const batch = batches.at(-1)
    if (batch && used + cost <= budgetChars) {
      batch.push(item)
      used += cost
    } else {
      batches.push([item])
      used = cost
    }
  }
  return batches
}
