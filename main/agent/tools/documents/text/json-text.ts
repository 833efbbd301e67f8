// Extracts the text from the JSON files that editors, page captures and text recognition store.
import { readFile } from 'node:fs/promises'
import { isTextblock, textOfTextblock } from '../../../../../base/stored-text'
import { isRecord, textOf } from '../../../../../base/values'
import { parseJson } from '../../../../host'

const TEXT_MEMBERS = ['mainText', 'fullText', 'content', 'text', 'markdown', 'body']

/** Unlike the store's `readJson`, this function leaves no copy of a damaged file in the library. */
export const readJsonFile = async (path: string): Promise<unknown> => parseJson(await readFile(path))

export function extractTextFromJson(value: unknown): string {
  if (typeof value === 'string') return value.trim()
  if (Array.isArray(value)) return joinLines(value.map(extractTextFromJson))
  if (!isRecord(value)) return ''
  if (isTextblock(value)) return textOfTextblock(value)
  if (Array.isArray(value.transcription))
    return joinLines(value.transcription.map((entry) => (isRecord(entry) ? textOf(entry.text) : '')))
  for (const member of TEXT_MEMBERS) {
    const text = extractTextFromJson(value[member])
    if (text) return text
  }
  return ''
}

const joinLines = (lines: string[]) => lines.filter(Boolean).join('\n')
