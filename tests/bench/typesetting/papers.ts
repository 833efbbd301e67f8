// Papers of different publishers, set by different programs. Some are the samples that publishers hand to authors.
import { samplePath } from '../../samples'

export interface Paper {
  name: string
  path: string
  /** The range of pages, in the format that the engine takes. */
  pages: string
}

const fromPackage =
  (debianPackage: string) =>
  (name: string, file: string, pages: string): Paper => ({
    name,
    path: samplePath(debianPackage, file),
    pages,
  })

export function comparedPapers(): Paper[] {
  const publisher = fromPackage('texlive-publishers-doc')
  const parsed = fromPackage('pdf-parse')
  return [
    parsed('conference', '01-valid.pdf', '1-5'),
    parsed('article-info', '02-valid.pdf', '1-5'),
    parsed('medicine', '04-valid.pdf', '1-5'),
    fromPackage('r-cran-rcpp')('two-columns', 'Rcpp-introduction.pdf', '1-4'),
    fromPackage('r-cran-lme4')('statistics', 'lmer.pdf', '1-8'),
    publisher('physics', 'apssamp.pdf', '1-4'),
    publisher('mathematics', 'aomsample.pdf', '2-7'),
    publisher('engineering', 'asmejour-template.pdf', '1-5'),
    publisher('computing', 'sample-acmsmall.pdf', '1-5'),
    publisher('university-press', 'oup-authoring-template.pdf', '1-5'),
    publisher('optics', 'article.pdf', '1-4'),
    publisher('astronomy', 'mnras_guide.pdf', '1-5'),
  ]
}
