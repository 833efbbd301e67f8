/*
 * Turns the embedded pictures of a message into image blocks for the agent. Each data URL is split
 * into media type and base64 data, and a part that fails a step is dropped without an error.
 */
import type { ChatRequestMessage } from '../../../bridge/ai'

const MEDIA_TYPES = ['image/jpeg', 'image/png', 'image/gif', 'image/webp'] as const

interface ImageBlock {
  type: 'image'
  source: { type: 'base64'; media_type: (typeof MEDIA_TYPES)[number]; data: string }
}

export type PromptBlock = ImageBlock | { type: 'text'; text: string }

/** Images behind a web address, and image types that the agent can't take, are left out. */
export const imagePromptParts = (content?: ChatRequestMessage['content']): ImageBlock[] =>
  Array.isArray(content)
    ? content.flatMap((part) => (part?.type === 'image_url' && dataUrlToImagePart(part.image_url?.url)) || [])
    : []

function dataUrlToImagePart(url = ''): ImageBlock | undefined {
  // Without a match both strings stay empty, so no media type is found and the result is
  // undefined.
  const [head = '', type = ''] = /^data:([\w/]+);base64,/i.exec(url) ?? []
  const media_type = MEDIA_TYPES.find((known) => known === type.toLowerCase())
  const data = url.slice(head.length).replace(/\s/g, '')
  return media_type && data ? { type: 'image', source: { type: 'base64', media_type, data } } : undefined
}
