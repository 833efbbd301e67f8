import { range } from 'es-toolkit'
import { type ArxivPaper, NOT_DOWNLOADED } from './paper'

const PAPER_COUNT = 10

/**
 * Sample rows that are drawn out of sight while the first request to arXiv runs. The first table in a window takes
 * twice as long to draw as later ones, and the real papers are then shown in the same table.
 */
export const samplePapers: ArxivPaper[] = range(PAPER_COUNT).map((index) => ({
  arxivId: `sample-${index}`,
  title: 'Title',
  authors: ['Author'],
  summary: 'Summary',
  published: '2000-01-01',
  updated: '2000-01-01',
  categories: ['cs.AI'],
  pdfLink: '',
  absLink: '',
  ...NOT_DOWNLOADED,
}))
