/*
 * Gets the text of a source by trying several readers in turn: the stored content or transcript,
 * then the raw file for plain text kinds, then the document context of the plugin. The first text
 * that isn't empty wins and is cut to a fixed limit.
 */
import { cutText } from '../../../../base/cut-text'
import { decodeText } from '../../../../base/decode-text'
import { storedText } from '../../../../base/stored-text'
import { promiseWithSignal } from '../../../../base/timeout'
import type { ReadyFile } from '../../store/sources'
import type { Asker } from '../asking'

const MAX_SOURCE_CHARS = 320_000

export interface SourceContent {
  text: string
  /** Whether the source is longer than the text that was read. */
  isCut: boolean
}

/** Returns the whole text of a source from the best place that has one, or an empty text. */
export async function readSourceContent({ host, job }: Asker, file: ReadyFile): Promise<SourceContent> {
  // These are functions rather than promises, so a later reader does no work unless the earlier
  // ones found nothing.
  const readers = [
    async () => {
      const { content, transcriptInfo } = await host.file.readFileData(
        file.path,
        ['content', 'transcriptInfo'],
        file.workspaceId,
      )
      return storedText(content) || storedText(transcriptInfo)
    },
    async () =>
      ['text', 'md', 'json'].includes(file.classify)
        ? decodeText((await host.file.readFileUint8(file.path, false, file.workspaceId)) ?? new Uint8Array())
        : '',
    async () => {
      const reply = await host.plugin.getDocumentContext(file, { maxChars: 0 })
      return reply.success ? reply.data.text : ''
    },
  ]
  for (const read of readers) {
    const text = await promiseWithSignal(read(), job.signal).catch((error) => {
      // A cancelled job must end here. Otherwise the abort would count as an unreadable text and
      // the next reader would start.
      job.signal.throwIfAborted()
      console.warn(`A text of "${file.name}" cannot be read:`, error)
      return ''
    })
    // The length is compared before the cut, as the cut text never shows that something is
    // missing.
    if (text) return { text: cutText(text, MAX_SOURCE_CHARS), isCut: text.length > MAX_SOURCE_CHARS }
  }
  return { text: '', isCut: false }
}
