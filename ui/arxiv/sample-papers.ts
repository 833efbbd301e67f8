import { range } from 'es-toolkit'
import { type ArxivPaper, NOT_DOWNLOADED } from './paper'

const PAPER_COUNT = 10

/**
 * The first table that a window draws takes twice as long as later ones. So these are drawn out of sight while arXiv is
 * asked, and its papers come into the same table.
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
