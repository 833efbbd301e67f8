// Translates a paper, and puts each page beside its translations.
import { join } from 'node:path'
import { findTranslationLanguage } from '../../../base/translation/languages'
import { readPageContent } from '../../../engines/common/pages/content/page-content'
import { openPdf } from '../../../engines/common/pages/pdf-file'
import { PdfTranslation } from '../../../engines/pdf-translation/pdf-translation'
import { readProcessOutput } from '../../../main/platform'
import { measurePage, type PageMeasures } from './measure-page'
import type { Paper } from './papers'
import { type ScriptedLanguage, scriptedTranslator } from './scripted-translation'

export interface ComparedPage extends PageMeasures {
  paper: string
  language: ScriptedLanguage
  /** From 1. */
  number: number
}

export interface ComparedPaper {
  pages: ComparedPage[]
  /** How many letters of the translations are missing on the pages. Negative when there are too many. */
  lostLetters: number
}

/**
 * A string, because it goes to the command line as it is.
 */
const PICTURE_DPI = '110'
const pdfjsFolder = join(import.meta.dirname, '../../../node_modules/pdfjs-host')

/** Writes pictures of the translated pages into `folder`. */
export async function comparePaper(
  paper: Paper,
  code: ScriptedLanguage,
  folder: string,
): Promise<ComparedPaper> {
  const language = findTranslationLanguage(code)
  if (!language) throw new Error(`Sivu doesn't translate into ${code}`)
  const source = { path: paper.path, pdfjsFolder }
  const translation = await PdfTranslation.read({ source, language, pageRange: paper.pages }, () => {})
  // The translator remembers its place in the prose. A new one for each paper and language starts
  // at the beginning, so a paper gets the same text on every run, whatever came before it.
  const translate = scriptedTranslator(code)
  const translations = translation.sources.map(({ text }) => translate(text))
  const monoPath = join(folder, `${paper.name}-${code}.pdf`)
  // Only the file with the translation alone is measured. The dual file has a fixed name, so each
  // paper overwrites the last one's.
  await translation.write(translations, { monoPath, dualPath: join(folder, 'dual.pdf') }, () => {})
  await drawPages(monoPath, paper.pages, join(folder, `${paper.name}-${code}`))

  // The same number is used in both files, so this relies on the translated file keeping the page
  // numbers of its source.
  const [before, after] = await Promise.all([openPdf(source), openPdf({ ...source, path: monoPath })])
  const pages: ComparedPage[] = []
  for (const number of pageNumbers(paper.pages)) {
    const [old, fresh] = await Promise.all([before.getPage(number), after.getPage(number)])
    const measures = measurePage(await readPageContent(old), await readPageContent(fresh))
    pages.push({ paper: paper.name, language: code, number, ...measures })
  }
  await Promise.all([before.loadingTask.destroy(), after.loadingTask.destroy()])
  // Marks such as {v1} or {/s2} are taken out first, as their v and s would count as letters:
  // "{s1}Wort{/s1}" counts 4. A text without letters gives null, hence the 0.
  const wanted =
    translations
      .join('')
      .replace(/\{\/?[sv]\d+\}/g, '')
      .match(/\p{L}/gu)?.length ?? 0
  return { pages, lostLetters: wanted - pages.reduce((sum, { letters }) => sum + letters, 0) }
}

/** Writes "PREFIX-3.png" for page 3. */
export async function drawPages(path: string, range: string, prefix: string) {
  // Each page is drawn by a call of its own: with -singlefile, pdftoppm adds no page number, so
  // the name is exactly the one that the comparison page refers to.
  for (const page of pageNumbers(range).map(String)) {
    const options = ['-r', PICTURE_DPI, '-f', page, '-singlefile', '-png']
    await readProcessOutput('pdftoppm', [...options, path, `${prefix}-${page}`])
  }
}

export function pageNumbers(range: string): number[] {
  // "2-7" gives the six pages from 2 to 7. A single number such as "3" has no second part, so the
  // last page is the first one.
  const [first = 1, last = first] = range.split('-').map(Number)
  return Array.from({ length: last - first + 1 }, (_, at) => first + at)
}
