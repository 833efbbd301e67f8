// Navigates to annotations, passages and pages, and shows the file of the document that contains them.
import type { AnnotationRecord, TransientAnnotation } from '../../../base/pdf/types'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'
import type { ShownFile } from '../core/annotation-store'
import type { Reader } from '../core/reader'
import { fromOriginalPage, isBilingual, toOriginalPage } from '../core/shown-place'
import type { PageTranslation } from './page-translation'

type Marked = AnnotationRecord | TransientAnnotation

export async function revealAnnotation(
  reader: Reader,
  translation: PageTranslation,
  record: AnnotationRecord,
) {
  const file = fileOf(record, Boolean(record.dualView))
  if (await showFileOf(reader, translation, record, file)) reader.setSelectedAnnotations([record.id])
}

/** Marks text that is no annotation: a quotation, an entry of the history, a paragraph of the parsed document. */
export async function revealPassage(reader: Reader, translation: PageTranslation, passage: Marked) {
  // Older passages of a translation do not name their file. They all come from the bilingual one.
  const file = fileOf(passage, passage.dualView ?? true)
  const isOnLeftPage = !file && isBilingual(reader.shownFile)
  if (!isOnLeftPage && !(await showFileOf(reader, translation, passage, file))) return
  const { position } = passage
  const pageIndex = isOnLeftPage ? fromOriginalPage(position.pageIndex, reader.shownFile) : position.pageIndex
  reader.setSelectedAnnotations([])
  reader.selectTranslateWord({ ...passage, type: 'translate', position: { ...position, pageIndex } })
}

/** `pageNumber` is a page number of the original, or a page label. */
export function revealPage(reader: Reader, pageNumber: number | string) {
  const isCounted = isBilingual(reader.shownFile) && Number.isInteger(Number(pageNumber))
  return reader.navigate(
    isCounted ? { pageIndex: fromOriginalPage(Number(pageNumber) - 1, reader.shownFile) } : { pageNumber },
  )
}

const fileOf = ({ translateId }: Marked, isDual: boolean): ShownFile =>
  translateId ? { translateId, type: isDual ? 'dual' : 'single' } : null

/** Resolves to whether the file is shown. If a translation has been deleted, shows the page of the original instead. */
async function showFileOf(
  reader: Reader,
  translation: PageTranslation,
  { position }: Marked,
  file: ShownFile,
) {
  const outcome = await translation.showFile(file, { position })
  if (outcome !== 'missing') return outcome === 'shown'
  toast.error(
    isBilingual(file)
      ? storeMessage('sivu806', '未找到双语标注对应的文件')
      : storeMessage('sivu13', '文件不存在'),
  )
  const location = { pageIndex: toOriginalPage(position.pageIndex, file) }
  if (file && (await translation.showFile(null, location)) === 'shown') await reader.navigate(location)
  return false
}
