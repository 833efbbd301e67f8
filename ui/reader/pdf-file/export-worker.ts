// Writes a PDF in a worker, so that a long book does not block the window.
import { type AnnotatedPdf, writeAnnotatedPdf } from './annotated-pdf'

export type ExportReply = { bytes: Uint8Array } | { error: unknown }

addEventListener('message', async ({ data }: MessageEvent<AnnotatedPdf>) => {
  try {
    const bytes = await writeAnnotatedPdf(data)
    answer({ bytes }, [bytes.buffer])
  } catch (error) {
    answer({ error })
  }
})

const answer = (reply: ExportReply, transfer: Transferable[] = []) => postMessage(reply, { transfer })
