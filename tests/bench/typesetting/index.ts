// How translated papers look: a page of comparisons, and what can be measured on it.
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { meanBy, sumBy } from 'es-toolkit'
import { downloadPapers } from '../../../scripts/samples.mjs'
import type { Figure } from '../figure'
import { type ComparedPaper, comparePaper, drawPages, pageNumbers } from './compare'
import { comparedPapers, type Paper } from './papers'
import type { ScriptedLanguage } from './scripted-translation'

const folder = join(import.meta.dirname, '../../../node_modules/.cache/sivu/typesetting')
/**
 * The smallest size allowed for the body text, as a percentage of the source's: 90 lets German
 * shrink by a tenth, 100 lets Chinese not shrink at all.
 */
const LANGUAGES: Record<ScriptedLanguage, { name: string; minSizePercent: number }> = {
  de: { name: 'German', minSizePercent: 90 },
  zh_cn: { name: 'Chinese', minSizePercent: 100 },
}

export async function measureTypesetting(): Promise<Figure[]> {
  downloadPapers()
  // Clears the pictures of an earlier run, so that none of them can appear among the new ones.
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(folder, { recursive: true })
  const papers = comparedPapers()
  // The sources don't depend on the language, so they are drawn once, before the loop over
  // languages.
  for (const paper of papers) await drawPages(paper.path, paper.pages, join(folder, `${paper.name}-source`))
  const figures: Figure[] = []
  for (const code of Object.keys(LANGUAGES) as ScriptedLanguage[]) {
    const results: ComparedPaper[] = []
    for (const paper of papers) results.push(await comparePaper(paper, code, folder))
    figures.push(...figuresOf(code, results))
  }
  // Lies in the same folder as the pictures, because the sections name them without a path.
  writeFileSync(join(folder, 'index.html'), papers.map(sectionOf).join('\n'))
  console.log(`Each page beside its translations: ${join(folder, 'index.html')}`)
  return figures
}

function figuresOf(code: ScriptedLanguage, papers: readonly ComparedPaper[]): Figure[] {
  const { name, minSizePercent } = LANGUAGES[code]
  // A page on which no translated body text was found has a ratio of 0 and would spoil the minimum
  // and the means. Its letters still count, since lostLetters belongs to the paper.
  const pages = papers.flatMap((paper) => paper.pages).filter(({ sizeRatio }) => sizeRatio > 0)
  const figure = (what: string, value: number, unit: string, limit: number): Figure => ({
    what: `${name}: ${what}`,
    value,
    unit,
    limit,
    bare: { what: 'the source', value: 0 },
  })
  // The worst page decides: a ratio of 0.93 becomes 7 % smaller type, within the 10 % that German
  // may lose. Larger type counts as 0.
  const smallest = Math.min(...pages.map(({ sizeRatio }) => sizeRatio))
  // Size and gap are judged by the worst page, unevenness by the mean of the pages. Letters are
  // added up without their sign, so 3 lost in one paper and 3 doubled in another make 6 instead of
  // cancelling out.
  return [
    figure('smaller type', Math.max(0, (1 - smallest) * 100), '%', 100 - minSizePercent),
    figure('lines of another size', meanBy(pages, (page) => page.unevenSizes) * 100, '%', 5),
    figure('at another distance', meanBy(pages, (page) => page.unevenPitches) * 100, '%', 5),
    figure('largest new gap', Math.max(...pages.map((page) => page.extraGapLines)), 'lines', 1),
    figure(
      'characters on others',
      sumBy(pages, (page) => page.overlaps),
      '',
      0,
    ),
    figure(
      'letters lost or doubled',
      sumBy(papers, ({ lostLetters }) => Math.abs(lostLetters)),
      '',
      0,
    ),
  ]
}

function sectionOf({ name, pages }: Paper): string {
  // These names are part of the file names that drawPages was given, so both places must agree.
  // Three pictures of 32 % fit side by side.
  const versions = ['source', ...Object.keys(LANGUAGES)]
  const rows = pageNumbers(pages).map((number) => {
    const pictures = versions.map((version) => `<img src="${name}-${version}-${number}.png" width="32%">`)
    return `<p>${pictures.join(' ')}</p>`
  })
  return `<h2>${name}</h2>\n${rows.join('\n')}`
}
