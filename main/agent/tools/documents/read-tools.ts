// The tools that return a document's text, one chunk for each call.
import { optionalFlag, optionalInteger } from '../inputs'
import { defineTool } from '../tool'
import { type DocRef, resolveWorkspaceDocPath } from './doc-ref'
import { lookupInput, replyForDocument } from './lookup'
import { readDocumentText } from './text/document-text'
import { readMediaTranscriptText } from './text/transcript'

const chunkInput = { maxChars: optionalInteger(200, 50_000), offset: optionalInteger(0) }

/**
 * The class narrows the lookup to media, so a PDF of the same name gives "media file not found".
 */
const MEDIA = { scope: 'user_media_transcripts', notFound: 'media file not found', classify: 'media' }

export const docRead = defineTool({
  name: 'doc.read',
  description: 'Read user document text by fileId or fileName and return a capped chunk for QA.',
  input: { ...lookupInput, ...chunkInput },
  run: (input, { workspacePath }) =>
    replyForDocument(input, workspacePath, async (file) => {
      // An empty text is reported as an error, so a reply with an empty chunk means only that the
      // offset was at or behind the end.
      const text = await readDocumentText(file, workspacePath)
      return text ? chunkOf(text, input) : { error: 'document text not available' }
    }),
})

export const mediaReadTranscript = defineTool({
  name: 'media.read_transcript',
  description: 'Read cached transcript or subtitle text for a media file by fileId or fileName.',
  input: { ...lookupInput, ...chunkInput, includeTimestamps: optionalFlag },
  // Offsets count the characters of the text with its stamps, so a caller must keep
  // includeTimestamps the same from chunk to chunk.
  run({ includeTimestamps = true, ...input }, { workspacePath }) {
    const read = async (file: DocRef) => {
      // A record that leads out of the workspace has no path here and gets the same reply as a
      // file without a transcript.
      const path = await resolveWorkspaceDocPath(file, workspacePath)
      const transcript = path && (await readMediaTranscriptText(path, workspacePath, { includeTimestamps }))
      if (!transcript) return { error: 'media transcript not available' }
      const { source, segmentCount, text } = transcript
      return { transcriptSource: source, segmentCount, ...chunkOf(text, input) }
    }
    return replyForDocument(input, workspacePath, read, MEDIA)
  },
})

/**
 * With 13,000 characters, offset 12,000 and the default size, the end is 24,000: slice stops at
 * the text's end, and hasMore is false.
 */
function chunkOf(text: string, { offset = 0, maxChars = 12_000 }: { offset?: number; maxChars?: number }) {
  const start = Math.min(offset, text.length)
  const end = start + maxChars
  return {
    offset: start,
    maxChars,
    totalChars: text.length,
    hasMore: end < text.length,
    text: text.slice(start, end),
  }
}
