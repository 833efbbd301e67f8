// Reads the page count and metadata for the list of documents directly from the file. The PDF engine would give the
// same, but takes longer than the whole rest of an import.
import { MAX_PAGES } from '../../../../base/pdf/page-count'
import { PdfBytes } from './bytes'
import { PdfObjects } from './objects'
import {
  type PdfDictionary,
  type PdfValue,
  toDictionary,
  toList,
  toWholeNumber,
  UnsupportedPdfError,
} from './parser'
import { decodeText } from './text'

export interface StoredFacts {
  pagesCount: number
  /** The texts of the document's information dictionary. */
  info: Record<string, string>
}

/** Returns undefined for a document with anything unusual, which is left to the engine. */
export function readStoredFacts(path: string): StoredFacts | undefined {
  try {
    return PdfBytes.open(path, readFacts)
  } catch (error) {
    if (error instanceof UnsupportedPdfError) return undefined
    throw error
  }
}

function readFacts(file: PdfBytes): StoredFacts {
  const claimedCount = readBeginning(file)
  const objects = new PdfObjects(file)
  if (objects.trailer.has('Encrypt')) throw new UnsupportedPdfError('The document is encrypted')
  const pagesCount = countPages(objects)
  if ((claimedCount ?? pagesCount) !== pagesCount)
    throw new UnsupportedPdfError('The numbers of pages differ')
  return { pagesCount, info: readInfo(objects) }
}

/** Returns the number of pages that a document states at its beginning, as those made for the web do. */
function readBeginning(file: PdfBytes): number | undefined {
  const beginning = file.read(0, 1024).toString('latin1')
  if (!beginning.startsWith('%PDF-')) throw new UnsupportedPdfError('The document begins later')
  if (!beginning.includes('/Linearized')) return undefined
  const facts = toDictionary(file.parse(0, (parser) => parser.object()).value)
  const hasChangedSince = facts.get('L') !== file.size
  return hasChangedSince ? undefined : toWholeNumber(facts.get('N'))
}

function countPages(objects: PdfObjects): number {
  const catalog = toDictionary(objects.resolve(objects.trailer.get('Root')))
  const root = toDictionary(objects.resolve(catalog.get('Pages')))
  const count = toWholeNumber(objects.resolve(root.get('Count')))
  if (count > MAX_PAGES) throw new UnsupportedPdfError('There are too many pages')
  // Some documents claim more pages than they have. The last page exists if the numbers of pages in all branches on the
  // way to it add up.
  let branch = { tree: root, count }
  for (let depth = 0; depth < MAX_TREE_DEPTH; depth++) {
    branch = findLastBranch(objects, branch)
    if (!branch.tree.has('Kids')) return count
  }
  throw new UnsupportedPdfError('The tree of pages is too deep, or contains itself')
}

const MAX_TREE_DEPTH = 64

interface Branch {
  tree: PdfDictionary
  count: number
}

const MAX_BRANCHES = 64 // Reading more would take longer than the engine does.

function findLastBranch(objects: PdfObjects, { tree, count }: Branch): Branch {
  const kids = toList(objects.resolve(tree.get('Kids')))
  // In this case the list contains only pages.
  const pagesBefore = kids.length === count ? count - 1 : 0
  const others = kids.slice(pagesBefore)
  if (others.length > MAX_BRANCHES) throw new UnsupportedPdfError('There are too many branches')
  const branches = others.map((kid) => readBranch(objects, kid))
  const last = branches.at(-1)
  const sum = branches.reduce((sum, branch) => sum + branch.count, pagesBefore)
  if (!last || sum !== count) throw new UnsupportedPdfError('The number of pages is wrong')
  return last
}

function readBranch(objects: PdfObjects, kid: PdfValue): Branch {
  const tree = toDictionary(objects.resolve(kid))
  return { tree, count: tree.has('Kids') ? toWholeNumber(objects.resolve(tree.get('Count'))) : 1 }
}

function readInfo(objects: PdfObjects): Record<string, string> {
  if (!objects.trailer.has('Info')) return {}
  const info: Record<string, string> = {}
  for (const [name, stored] of toDictionary(objects.resolve(objects.trailer.get('Info')))) {
    const value = objects.resolve(stored)
    if (typeof value === 'string') info[name] = decodeText(value)
  }
  return info
}
