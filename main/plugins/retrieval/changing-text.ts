// Loads texts that change after the import, unlike those of a PDF: edited files, saved pages, transcripts and texts
// that were read aloud.
import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { cutText } from '../../../base/cut-text'
import { storedText } from '../../../base/stored-text'
import { isRecord, messageOf } from '../../../base/values'
import { appLogger, pathExists, readTextFile } from '../../host'
import { readSideFile, SPOKEN_TEXT_FILE, sideFile } from '../../library'
import type { LibraryDocument } from './library-documents'
import type { DocumentSource, TextPiece } from './sources'

const CLASSES_WITH_FILE_TEXT = ['md', 'text', 'json']
const CHANGING_CLASSES = [...CLASSES_WITH_FILE_TEXT, 'link', 'media']

/**
 * Segments of a transcript are joined up to this length, because a single line is too short for a search by meaning.
 */
const MIN_TRANSCRIPT_PIECE_CHARS = 1000

export interface ChangingText extends DocumentSource {
  /** A hash of the text. It shows whether the stored vectors are up to date. */
  digest: string
}

/** Returns undefined for a document whose text never changes after the import. */
export async function loadChangingText(document: LibraryDocument): Promise<ChangingText | undefined> {
  if (!CHANGING_CLASSES.includes(document.classify)) return undefined
  const pieces = await loadPieces(document)
  const digest = await digestOf(pieces)
  return { pieces, digest, source: document.sourcePath, sourceType: 'changing-text' }
}

/** Returns the hash of `JSON.stringify(pieces)`. The form must not change, because stored vectors contain this hash. */
async function digestOf(pieces: TextPiece[]): Promise<string> {
  const hash = createHash('sha256')
  for (const slice of jsonSlicesOf(pieces)) {
    hash.update(slice)
    await nextTurn()
  }
  return hash.digest('hex')
}

/** Hashing a slice takes about a millisecond. The host can only answer requests between two slices. */
const SLICE_CHARS = 100_000

/** Unlike `jsonSlices`, this also splits the text of a single piece, which may be a whole book. */
function* jsonSlicesOf(pieces: TextPiece[]): Generator<string> {
  let before = '['
  for (const { text, metadata } of pieces) {
    yield `${before}{"text":"`
    for (let rest = text; rest; ) {
      const slice = cutText(rest, SLICE_CHARS)
      yield JSON.stringify(slice).slice(1, -1)
      rest = rest.slice(slice.length)
    }
    yield `","metadata":${JSON.stringify(metadata)}}`
    before = ','
  }
  yield pieces.length > 0 ? ']' : '[]'
}

async function loadPieces(document: LibraryDocument): Promise<TextPiece[]> {
  const content = storedText(await readPart(document, 'content.json'))
  if (content) return [{ text: content, metadata: {} }]
  const transcript = transcriptPieces(await readPart(document, 'transcriptInfo.json'))
  if (transcript.length > 0) return transcript
  const text = (await readPlainText(document)).trim()
  return text ? [{ text, metadata: {} }] : []
}

async function readPlainText({ classify, filePath, sourcePath, workspaceId }: LibraryDocument) {
  if (CLASSES_WITH_FILE_TEXT.includes(classify)) return readTextFile(filePath)
  const spoken = await sideFile(sourcePath, SPOKEN_TEXT_FILE, workspaceId)
  return classify === 'media' && (await pathExists(spoken)) ? readFile(spoken, 'utf8') : ''
}

/** A damaged side file counts as missing, because the document itself may still have a text. */
async function readPart(
  { sourcePath, workspaceId, fileId }: LibraryDocument,
  name: string,
): Promise<unknown> {
  try {
    return await readSideFile<unknown>(sourcePath, name, workspaceId)
  } catch (error) {
    appLogger.warn('[plugin:embeddings][side-text][read-failed]', { fileId, name, message: messageOf(error) })
    return null
  }
}

/** Returns pieces whose metadata contains the time in the recording. */
function transcriptPieces(transcript: unknown): TextPiece[] {
  const pieces: TextPiece[] = []
  for (const segment of Array.isArray(transcript) ? transcript.filter(isRecord) : []) {
    const text = storedText(segment.text)
    const { from, to } = isRecord(segment.timestamps) ? segment.timestamps : {}
    const last = pieces.at(-1)
    if (!text) continue
    if (!last || last.text.length >= MIN_TRANSCRIPT_PIECE_CHARS)
      pieces.push({ text, metadata: { timestamps: { from, to } } })
    else {
      last.text += `\n${text}`
      last.metadata.timestamps = { ...(last.metadata.timestamps as object), to }
    }
  }
  return pieces
}
