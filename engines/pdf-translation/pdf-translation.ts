// Reads the paragraphs of a PDF, keeps it open while they are translated, and writes the translated PDFs.
import { readFile, writeFile } from 'node:fs/promises'
import { ParseSpeeds, PDFDocument, type PDFRef } from '@cantoo/pdf-lib'
import { difference, union } from 'es-toolkit'
import {
  type PageRange,
  pagesInRanges,
  parsePageSelection,
  toPageRanges,
} from '../../base/pdf/page-selection'
import type { TranslationLanguage } from '../../base/translation/languages'
import { EngineError } from '../common/errors'
import { analyzePages } from '../common/pages/analyze'
import { openPdf, type PdfSource } from '../common/pages/pdf-file'
import { texts as pageTexts } from '../common/pages/texts'
import { separatePageNumbers } from './contents-entries'
import { separateFarTexts } from './far-texts'
import { translateOutline } from './outline'
import { findInsets, ParagraphCollector, toTranslate } from './paragraphs'
import { saveBilingual, saveTranslated } from './rewrite/documents'
import { LinkMover } from './rewrite/links'
import { PageRewrite } from './rewrite/page-rewrite'
import { collectTexts, type SourceText } from './source-texts'
import { separateSymbols } from './symbol-lists'
import { separateCells } from './table-cells'
import { texts } from './texts'
import type { TranslatedPages } from './translated-pages'
import { chooseFonts, type FontChoice } from './typeset/fonts'
import { loadHyphenation } from './typeset/hyphenation'
import { TextLayer } from './typeset/text-layer'
import { typeset } from './typeset/typeset'

interface ReadRequest {
  source: PdfSource
  language: TranslationLanguage
  /**
   * When this is missing or empty, the whole document is chosen.
   */
  pageRange?: string
  /** The pages that an earlier run has translated. They stay translated. */
  earlier?: TranslatedPages
}

/**
 * `share` rises to 1 within `read` and again within `write`. The result is awaited, so a returned
 * promise holds up the next page.
 */
type OnProgress = (share: number) => unknown

export class PdfTranslation {
  private constructor(
    private readonly document: PDFDocument,
    private readonly pages: PageRewrite[],
    private readonly text: ParagraphCollector,
    private readonly fonts: FontChoice,
    private readonly language: TranslationLanguage,
    readonly sources: SourceText[],
    /** The pages that will be translated, those of earlier runs too. */
    readonly pageRanges: PageRange[],
  ) {}

  /** Throws all errors that the document or missing fonts can cause, before any translation is paid for. */
  static async read(request: ReadRequest, onProgress: OnProgress): Promise<PdfTranslation> {
    const { source, language, pageRange, earlier } = request
    const fonts = chooseFonts(language)
    const analyzed = await openPdf(source)
    const chosen = choosePages(pageRange, analyzed.numPages)
    const translated = pagesInRanges(earlier?.pageRanges ?? [], analyzed.numPages)
    // Pages of earlier runs are read again, because the output is made afresh from the source
    // file. With 4 and 5 chosen and 1 and 4 translated earlier, this gives 1, 4, 5. Page numbers
    // count from 1, the indexes below from 0.
    const pageNumbers = union(chosen, translated).sort((a, b) => a - b)
    const indexes = pageNumbers.map((number) => number - 1)
    const chosenIndexes = new Set(chosen.map((number) => number - 1))
    // Opened before the analysis, so a file that can't be written fails before its pages are read.
    const document = await openForWriting(source.path, analyzed.numPages)
    const collector = new ParagraphCollector()
    const links = new LinkMover(document)
    const pages: PageRewrite[] = []
    for await (const analyzedPage of analyzePages(analyzed, indexes)) {
      // The calls run from the inside out, each working on the page that the one before returned.
      const page = separateFarTexts(
        separateCells(separateSymbols(separatePageNumbers(analyzedPage))),
        language,
      )
      const blocks = toTranslate(page.blocks)
      const insets = findInsets(page, blocks)
      // A page with nothing to translate gets no rewrite, but the collector still sees it. It is
      // missing from `pages`, so `write` leaves its contents alone and the bilingual file shows it
      // twice.
      const rewrite = blocks.length ? new PageRewrite({ document, links }, page, blocks, insets) : undefined
      if (rewrite) pages.push(rewrite)
      collector.addPage(page, rewrite)
      await onProgress((indexes.indexOf(page.index) + 1) / indexes.length)
    }
    collector.finish()
    await analyzed.loadingTask.destroy()
    // Text on pages of earlier runs doesn't count here: at least one of the chosen pages must have
    // something to translate.
    if (!pages.some(({ index }) => chosenIndexes.has(index))) throw new EngineError(texts.noText)
    const { sources, outdated } = collectTexts({
      ...collector,
      chosen: chosenIndexes,
      earlier: { pages: new Set(translated.map((number) => number - 1)), texts: earlier?.texts ?? [] },
    })
    // Outdated pages are dropped from the earlier ones and everything is read again with a new
    // document. With pages 1 to 6, of which 5 and 6 are chosen and index 2 is outdated, the
    // earlier pages become 1, 2 and 4, so page 3 is no longer rewritten. Progress starts over.
    if (earlier && outdated.length) {
      const pageRanges = toPageRanges(
        difference(pageNumbers, [...chosen, ...outdated.map((index) => index + 1)]),
      )
      return PdfTranslation.read({ ...request, earlier: { ...earlier, pageRanges } }, onProgress)
    }
    return new PdfTranslation(document, pages, collector, fonts, language, sources, toPageRanges(pageNumbers))
  }

  /** `translations` has one text for each of `sources`. */
  async write(translations: string[], paths: { monoPath: string; dualPath: string }, onProgress: OnProgress) {
    const hyphenate = await loadHyphenation(this.language)
    // All pages are typeset together, since a paragraph can go on at the next page. The result is
    // a function that gives the lines for a page index.
    const linesByPage = typeset(this.text, translations, this.fonts, hyphenate)
    const layer = new TextLayer(this.document, this.fonts)
    for (const [at, page] of this.pages.entries()) {
      page.addLinks(layer.addPage(page.frame, page.covers, linesByPage(page.index)))
      await onProgress((at + 1) / this.pages.length)
    }
    // The forms are matched to the pages by position, so `addPage` has to run once for each entry
    // of `pages`, in the same order.
    const forms = await layer.embed()
    const contents = new Map(this.pages.map((page, at) => [page.index, page.finish(forms[at] as PDFRef)]))
    // Comes before both saves, so that both files get its changes to the document.
    translateOutline(this.document, this.text.paragraphs, translations)
    // The bilingual file has to be saved first. `saveBilingual` puts the document back as it was,
    // while `saveTranslated` replaces the page contents and deletes the objects that are then
    // unused, the source text among them.
    await writeFile(paths.dualPath, await saveBilingual(this.document, contents))
    await writeFile(paths.monoPath, await saveTranslated(this.document, contents))
  }
}

function choosePages(pageRange: string | undefined, pageCount: number): number[] {
  const pages = pageRange
    ? parsePageSelection(pageRange, pageCount)
    : pagesInRanges([[1, pageCount]], pageCount)
  if (!pages.length) throw new EngineError(pageTexts.noPages(pageCount))
  return pages
}

async function openForWriting(path: string, pageCount: number): Promise<PDFDocument> {
  // Outside the `try`, so a file that can't be read keeps its own error and isn't reported as
  // damaged.
  const bytes = await readFile(path)
  const options = { updateMetadata: false, parseSpeed: ParseSpeeds.Fastest }
  try {
    // The first load ignores encryption just to find out whether there is any; only the second one
    // decrypts.
    let document = await PDFDocument.load(bytes, { ...options, ignoreEncryption: true })
    // pdf.js could open the document without a password, so the empty one works.
    if (document.isEncrypted) document = await PDFDocument.load(bytes, { ...options, password: '' })
    // Page indexes from the analysis are used in this document, so both libraries must count the
    // same pages. The error is caught below and reported as a damaged file.
    if (document.getPageCount() !== pageCount) throw new Error('The page tree is inconsistent')
    return document
  } catch (cause) {
    throw new EngineError(pageTexts.damaged(path), { cause })
  }
}
