import { z } from 'zod/mini'

const text = z.catch(z.string(), '')
const texts = z.catch(z.array(z.string()), [])

/** Favourites are checked when they are read, since they may come from another computer or a backup. */
const paperSchema = z.object({
  /** With its version, like "2401.01234v2", and until 2007 with its archive, like "hep-th/9901001v1". */
  arxivId: text,
  /** The title keeps the feed's line breaks, and so does the summary. */
  title: text,
  authors: texts,
  summary: text,
  published: text,
  updated: text,
  categories: texts,
  pdfLink: text,
  absLink: text,
  downloadStatus: z.catch(z.enum(['pending', 'downloading', 'downloaded', 'failed']), 'pending'),
  progress: z.catch(z.number(), 0),
  isFavorate: z.catch(z.optional(z.boolean()), undefined),
})

export type ArxivPaper = z.infer<typeof paperSchema>

export type DownloadState = Pick<ArxivPaper, 'downloadStatus' | 'progress'>

export const NOT_DOWNLOADED: DownloadState = { downloadStatus: 'pending', progress: 0 }

/** Downloads end with the application, so a favourite is never stored or read as downloading. */
export function asFavourite(record: unknown): ArxivPaper {
  const paper = paperSchema.parse(record)
  // Earlier versions stored ids without their archive.
  const arxivId = paper.absLink ? idInAddress(paper.absLink) : paper.arxivId
  return {
    ...paper,
    arxivId,
    ...(paper.downloadStatus === 'downloading' && NOT_DOWNLOADED),
    isFavorate: true,
  }
}

/** Returns the id at the end of the address of a paper's page. */
export const idInAddress = (address: string): string =>
  /\/abs\/(.+)$/.exec(address)?.[1] ?? address.split('/').at(-1) ?? ''

export const joinLines = (lines: string): string => lines.replace(/\s+/g, ' ')
