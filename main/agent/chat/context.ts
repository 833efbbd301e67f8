// Formats the documents and passages that belong to a question as text for the model.
import { cutText } from '../../../base/cut-text'
import { textOf } from '../../../base/values'
import type { ChatRequestMessage, ContextPayload } from '../../../bridge/ai'

/** Returns "" for an empty payload. A block that is too long loses its last sections first. */
export function buildContextBlock(payload: ContextPayload | undefined, maxLength = 30_000): string {
  if (!payload) return ''
  const block = [
    section('Context instruction:', [textOf(payload.instruction)], '\n'),
    section('File index:', listOf(payload.fileIndex).map(indexLine), '\n'),
    otherFields(payload),
    section('Retrieval chunks:', listOf(payload.retrievalChunks).map(chunkEntry), '\n\n'),
    section('File excerpts:', listOf(payload.fileContexts).map(excerptEntry), '\n\n'),
    section('Additional text context:', listOf(payload.textContexts).map(textLine), '\n'),
  ]
    .filter(Boolean)
    .join('\n\n')
    .trim()
  // The notice is added after the cut and is not counted in the maxLength that cutText gets.
  return block.length <= maxLength ? block : `${cutText(block, maxLength)}\n...[context truncated]`
}

/**
 * The fields that buildContextBlock prints under a heading of their own. A new section needs its
 * field here too, or otherFields prints the same value a second time as JSON.
 */
const SECTION_FIELDS = new Set([
  'instruction',
  'fileIndex',
  'retrievalChunks',
  'fileContexts',
  'textContexts',
])

/** A feature may add fields of its own, such as the answers that the model has to grade. */
const otherFields = (payload: ContextPayload): string =>
  Object.entries(payload)
    .filter(([name, value]) => !SECTION_FIELDS.has(name) && value !== undefined && value !== null)
    .map(([name, value]) => `${name}: ${JSON.stringify(value)}`)
    .join('\n')

const listOf = <T>(list: T[] | undefined): T[] => (Array.isArray(list) ? list : [])

function section(heading: string, entries: string[], separator: string): string {
  const body = entries.filter(Boolean).join(separator)
  // With no entries left this is "", which the filter in buildContextBlock drops, so no heading
  // stands without a body.
  return body && `${heading}\n${body}`
}

type Entry<Key extends 'fileIndex' | 'retrievalChunks' | 'fileContexts'> = NonNullable<
  ContextPayload[Key]
>[number]

function indexLine(file: Entry<'fileIndex'>): string {
  const fileId = textOf(file?.fileId)
  const label = textOf(file?.fileName) || fileId
  // The name a.pdf with the id 7 gives "- a.pdf (7)", and without an id just "- a.pdf". A file
  // with neither gives "", which section leaves out.
  return label && `- ${label}${fileId && ` (${fileId})`}`
}

function chunkEntry(chunk: Entry<'retrievalChunks'>, i: number): string {
  const text = textOf(chunk?.text)
  if (!text) return ''
  const label = textOf(chunk.fileName) || textOf(chunk.fileId) || `file-${i + 1}`
  const locator = textOf(chunk.locator)
  // A similarity of 0 is finite and is printed as 0.000, whereas a missing one yields false and is
  // filtered out.
  const attributes = [
    locator && `locator=${locator}`,
    Number.isFinite(chunk.similarity) && `similarity=${chunk.similarity?.toFixed(3)}`,
  ].filter(Boolean)
  // The number is the position in the payload, since section drops empty entries only afterwards:
  // if the second of three chunks has no text, the others are [1] and [3].
  return `[${i + 1}] ${label}${attributes.length ? ` (${attributes.join(', ')})` : ''}\n${text}`
}

function excerptEntry(file: Entry<'fileContexts'>): string {
  const content = textOf(file?.content)
  return content && `${textOf(file.fileName) || textOf(file.fileId) || 'unknown'}\n${content}`
}

function textLine(text: string, i: number): string {
  return textOf(text) && `[${i + 1}] ${textOf(text)}`
}

export function injectContext(
  messages: ChatRequestMessage[],
  block: string,
  mode?: 'append-as-system' | 'append-to-last-user',
): ChatRequestMessage[] {
  if (!block) return messages
  const context = `Answer primarily using this context:\n${block}`
  const role = mode === 'append-as-system' ? 'system' : 'user'
  const roles = messages.map((message) => message.role)
  // The context joins the first system message or the last user message. If there is none, the
  // index is -1 and target is undefined, so a new message is made below.
  const at = role === 'system' ? roles.indexOf(role) : roles.lastIndexOf(role)
  const target = messages[at]
  // with copies the array, so the caller's messages stay as they were.
  if (target) return messages.with(at, { role, content: withContext(target.content, context) })
  const message = { role, content: context } as const
  return role === 'system' ? [message, ...messages] : [...messages, message]
}

function withContext(content: ChatRequestMessage['content'], context: string): ChatRequestMessage['content'] {
  if (typeof content === 'string') return `${content}\n\n${context}`
  const at = content.findIndex((part) => part.type === 'text')
  const part = content[at]
  // Without a text part the index is -1 and part is undefined, so the context becomes a part of
  // its own in front of the others.
  if (part?.type !== 'text') return [{ type: 'text', text: context }, ...content]
  return content.with(at, { type: 'text', text: `${part.text}\n\n${context}`.trim() })
}
