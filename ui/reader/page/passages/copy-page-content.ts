/*
 * Takes the paragraphs of one page from PageContent and puts them on the clipboard. If PageContent
 * has to draw the page, it calls `drawPage`, which also opens a progress notice.
 */
import { storeMessage } from '../../../common/texts'
import { copyText, toast } from '../../../kit'
import type { Reader } from '../../core/reader'
import type { PageContent } from '../../text/page-content'

/** Copies the paragraphs of a page of the shown file, one on each line, and notifies the user of the outcome. */
export async function copyPageContent(content: PageContent, reader: Reader, pageIndex: number) {
  const { view, shownFile } = reader
  const document = reader.state.application?.pdfDocument
  if (!document) return
  let progressNotice: string | undefined
  const drawPage = (index: number, scale: number) => {
    // The notice has no time limit, so it stays until the `finally` block closes it.
    progressNotice = toast({ description: storeMessage('sivu2810', '正在识别文字…'), duration: Infinity })
    return view.drawPage(index, scale)
  }
  try {
    // A `shownFile` in the reader means that the pages on screen are not those of the original.
    const shown = { document, isOriginal: !shownFile, drawPage }
    const paragraphs = await content.extractPageParagraphs(shown, pageIndex)
    if (paragraphs.length) await copyText(paragraphs.join('\n'))
    else toast({ description: storeMessage('sivu2811', '此页未找到文字') })
  } catch (error) {
    console.error('Error rendering PDF page:', error)
    toast.error(storeMessage('sivu2812', '无法提取页面内容'), error)
  } finally {
    // Runs after success, an empty page and an error alike. It is skipped if the page never had to
    // be drawn.
    if (progressNotice) toast.close(progressNotice)
  }
}
