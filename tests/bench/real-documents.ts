// PDFs that nobody here wrote, with the fonts, links and outlines that a made-up one lacks.
import { readFileSync } from 'node:fs'
import { samplePath } from '../samples'

const manual = (name: string) => readFileSync(samplePath('r-doc-pdf', `${name}.pdf`))

export const LONG_BOOK_PAGES = 2415

export const realLongBook = () => manual('fullrefman')

/** The long one, and two of about 100 and 240 pages. */
export const realBooks = () => [realLongBook(), manual('R-intro'), manual('R-exts')]

/** PDFs of 0.4, 1.05, 1.05 and 1.05 MB: 0.9 MB on average. */
export const realImports = () => ['R-lang', 'R-exts', 'R-exts', 'R-exts'].map(manual)

export const realPaper = () => readFileSync(samplePath('r-cran-rcpp', 'Rcpp-introduction.pdf'))
