// Converts one PDF into a folder.
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pagesInRanges } from '../../base/pdf/page-selection'
import { EngineError } from '../common/errors'
import { analyzePages, type Recognition } from '../common/pages/analyze'
import type { RecognizedLine } from '../common/pages/content/scans'
import { openPdf, type PdfSource } from '../common/pages/pdf-file'
import { texts } from '../common/pages/texts'
import { toContentList, toLayout } from './content-list'
import { ItemCollector } from './items'
import { toMarkdown } from './markdown'
import { Outline } from './outline'
import { cutPictures } from './pictures'
import { FILE_NAMES } from './result-folder'

export interface ConvertRequest {
  source: PdfSource
  /**
   * Must exist, but without an images folder in it: convertPdf creates that one without the
   * recursive option, which fails on an existing folder.
   */
  folder: string
  /**
   * Page numbers count from 1. An absent or empty list selects everything up to the limit that
   * `pages` sets.
   */
  pageRanges?: [first: number, last: number][]
  /** Converts only this many pages from the start. */
  pages?: number
  isOcr?: boolean
}

/**
 * Pages pass through the collector one at a time, with pictures cut along the way. The Markdown,
 * content list and layout are written only at the end, so none of them exists if no page was
 * selected or recognition failed.
 */
export async function convertPdf(
  { source, folder, pageRanges, pages, isOcr = false }: ConvertRequest,
  recognizePicture: (path: string) => Promise<RecognizedLine[]>,
  onProgress: (share: number) => unknown,
): Promise<void> {
  const document = await openPdf(source)
  const pageCount = Math.min(document.numPages, pages ?? Infinity)
  const indexes = pagesInRanges(pageRanges?.length ? pageRanges : [[1, pageCount]], pageCount).map(
    (page) => page - 1,
  )
  if (!indexes.length) throw new EngineError(texts.noPages(document.numPages))

  // Page numbers from 1. A non-empty list also marks the whole conversion as failed.
  const unrecognized: number[] = []
  let failure: unknown
  const recognition: Recognition = {
    everyPage: isOcr,
    // After a failure the other pages are only counted, so that the error can name them all.
    async recognize(drawPicture, index) {
      // Every drawing goes to this same path, so a picture must have been read before the next
      // page is drawn.
      const path = join(folder, 'page.png')
      if (!unrecognized.length) {
        await writeFile(path, await drawPicture())
        try {
          return await recognizePicture(path)
        } catch (error) {
          failure = error
        }
      }
      unrecognized.push(index + 1)
      return []
    },
  }

  await mkdir(join(folder, FILE_NAMES.images))
  const outline = await Outline.read(document)
  const collector = new ItemCollector()
  for await (const page of analyzePages(document, indexes, recognition)) {
    // The loop runs on after a failure, because going through the remaining pages is what lets
    // `recognize` count them. Their content is dropped, since no result will be written.
    if (unrecognized.length) continue
    collector.addPage(page, await cutPictures(document, page, folder), await outline.findHeadings(page))
    // With the indexes 4, 5, 6 and 7 selected, the page with index 5 reports (1 + 1) / 4 = 0.5.
    await onProgress((indexes.indexOf(page.index) + 1) / indexes.length)
  }
  await document.loadingTask.destroy()
  if (unrecognized.length)
    throw new EngineError(recognitionFailed(listPages(unrecognized)), { cause: failure })

  // Heading levels depend on all headings of the document, so no text is written before the last
  // page is collected.
  const converted = collector.finish()
  const items = converted.flatMap((page) => page.items)
  await writeFile(join(folder, FILE_NAMES.markdown), toMarkdown(items))
  await writeFile(join(folder, FILE_NAMES.content), JSON.stringify(toContentList(converted), null, 1))
  await writeFile(join(folder, FILE_NAMES.layout), JSON.stringify(toLayout(converted)))
}

/** Formats page numbers as "1–3, 7". */
function listPages(pages: number[]): string {
  // Needs ascending numbers without duplicates. For 1, 2, 3, 7 the firsts are 1 and 7 and the
  // lasts are 3 and 7, so equal positions in both lists belong to one range.
  const firsts = pages.filter((page, at) => pages[at - 1] !== page - 1)
  const lasts = pages.filter((page, at) => pages[at + 1] !== page + 1)
  return firsts.map((first, at) => (first === lasts[at] ? first : `${first}–${lasts[at]}`)).join(', ')
}

const recognitionFailed = (pages: string) => ({
  en: `Text recognition is missing or failed (pages: ${pages}); start Sivu again to set it up, or leave these pages out.`,
  zh: `文字识别不可用或已失败（第 ${pages} 页），请重新启动 Sivu 以完成安装，或跳过这些页面。`,
  zh_tw: `文字辨識無法使用或已失敗（第 ${pages} 頁），請重新啟動 Sivu 以完成安裝，或略過這些頁面。`,
  ja: `文字認識が利用できないか失敗しました（${pages} ページ）。Sivu を再起動してセットアップするか、これらのページを除外してください。`,
})
