// Saves a copy of the shown PDF with its annotations.

import { getRectRotationOnText } from '../../../base/pdf/geometry'
import type { AnnotationRecord, RectsPosition, ShownAnnotation } from '../../../base/pdf/types'
import { host } from '../../common/host'
import { storeMessage } from '../../common/texts'
import type { ExportResult } from '../../common/types'
import type { PicturesHost } from '../core/view'
import { readerKinds } from '../reader-kinds'
import type { AnnotatedPdf } from './annotated-pdf'
import type { ExportReply } from './export-worker'
import type { Look } from './page-annotations'
import { mayAnnotate } from './permissions'
import { drawTextBox } from './text-picture'

/**
 * Refuses before any costly work starts. The looks are drawn here because a worker has no window
 * to draw in; they then go to the worker together with the bytes of the PDF.
 */
export async function exportAnnotatedPDF(
  view: PicturesHost,
  fileName: string,
  authorName: string,
): Promise<ExportResult> {
  const { pdfDocument } = view.application
  if (!pdfDocument) throw new Error('PDF document is not ready')
  // Records without a position are dropped here, so the steps after this can read `position`
  // unchecked.
  const annotations = (view.layer.annotations as readonly ShownAnnotation[])
    .filter(({ position, _hidden }) => position && !_hidden)
    .map((record) => withExportAuthor(record, authorName))
  // A falsy result means that the PDF sets no restrictions.
  const permissions = await pdfDocument.getPermissions()
  // The copy has no password, so everybody could open it.
  if (pdfDocument.needsPassword || (permissions && !mayAnnotate(permissions)))
    throw new Error(storeMessage('sivu2365', '受保护的 PDF 无法导出。'))
  const [pdf, looks] = await Promise.all([pdfDocument.getData(), drawLooks(view, annotations)])
  return exportPdfBytes(await writeInWorker({ pdf, annotations, looks, permissions }), fileName)
}

const exportPdfBytes = (bytes: Uint8Array, fileName: string) =>
  host.file.exportPdf(bytes, sanitizePdfFileName(fileName))

export function sanitizePdfFileName(name: string): string {
  // The ending goes before the spaces do, so "Plan .pdf" becomes "Plan".
  const bare = (name || '').replace(/\.pdf$/i, '').trim()
  return `${bare || 'document'}-annotated.pdf`
}

/** Adds the author to an annotation without one. */
export function withExportAuthor(record: AnnotationRecord, author: string): AnnotationRecord {
  const authorName = author.trim()
  // A name of nothing but spaces counts as missing, both for the given author and in the record.
  if (!authorName || record.authorName?.trim()) return record
  // Makes a new object, so the record that the reader shows keeps its missing author.
  return { ...record, authorName, isAuthorNameAuthoritative: true }
}

/**
 * Collects the looks by annotation id, one after another. An annotation that needs neither a
 * picture nor a text rotation has no entry.
 */
async function drawLooks(view: PicturesHost, annotations: AnnotationRecord[]): Promise<Map<string, Look>> {
  const looks = new Map<string, Look>()
  for (const annotation of annotations) {
    if (annotation.isExternal) continue
    const { isTextBox, needsLetters } = readerKinds[annotation.type]
    if (isTextBox) looks.set(annotation.id, { picture: await drawTextBox(annotation) })
    if (needsLetters)
      looks.set(annotation.id, {
        textRotation: await findTextRotation(view, annotation.position as RectsPosition),
      })
  }
  return looks
}

async function findTextRotation(view: PicturesHost, { pageIndex, rects: [rect] }: RectsPosition) {
  if (!rect) return 0
  const [x1, y1, x2, y2] = rect
  // A missing page view counts as not turned. On an unturned page a rectangle of 100 by 12 gives 0
  // at once, while one of 12 by 100 needs the characters.
  const isPageTurned = view.application.pdfViewer.getPageView(pageIndex)?.viewport.rotation
  // This is so for most text, and reading all characters of a page takes a while.
  if (!isPageTurned && x2 - x1 > y2 - y1) return 0
  const page = await view.ensurePageData(pageIndex)
  return getRectRotationOnText(page?.chars ?? [], rect)
}

async function writeInWorker(job: AnnotatedPdf): Promise<Uint8Array> {
  const worker = new Worker(new URL('./export-worker.ts', import.meta.url), { type: 'module' })
  try {
    const reply = await new Promise<ExportReply>((resolve, reject) => {
      // An error that the worker catches arrives here too, as a reply with `error`. `onerror` is
      // for what it can't catch, such as a script that fails to load.
      worker.onmessage = ({ data }) => resolve(data)
      worker.onerror = ({ message }) => reject(new Error(message))
      // The buffer is moved and not copied, so `job.pdf` is empty on this side from here on and
      // must not be read again.
      worker.postMessage(job, [job.pdf.buffer])
    })
    // Error messages of the PDF library contain its minified class names, so the user gets another text.
    if ('error' in reply)
      throw new Error(storeMessage('sivu2592', '此 PDF 已损坏，无法写入标注。'), { cause: reply.error })
    return reply.bytes
  } finally {
    // Runs after a failure as well, so that no worker outlives its export.
    worker.terminate()
  }
}
