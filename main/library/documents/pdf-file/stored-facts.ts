// The few facts that a list of documents shows, from the places in the file where they lie. The PDF engine would tell
// the same, but takes longer for it than the whole import of a document.
import { MAX_PAGES } from '../../../../base/pdf/page-count'
import { PdfBytes } from './bytes'
import { PdfObjects } from './objects'
import { NotUnderstood, type PdfDictionary, type PdfValue, toDictionary, toList, toWhole } from './parser'
import { decodeText } from './text'

export interface StoredFacts {
  pagesCount: number
  /** The texts of the document's information dictionary. */
  info: Record<string, string>
}

/** Undefined for a document in which anything is odd: the engine knows better what to make of it. */
export function readStoredFacts(path: string): StoredFacts | undefined {
  try {
    return PdfBytes.open(path, readFacts)
  } catch (error) {
    if (error instanceof NotUnderstood) return undefined
    throw error
  }
}

function readFacts(file: PdfBytes): StoredFacts {
  const claimedCount = readBeginning(file)
  const objects = new PdfObjects(file)
  if (objects.trailer.has('Encrypt')) throw new NotUnderstood('The document is encrypted')
  const pagesCount = countPages(objects)
  if ((claimedCount ?? pagesCount) !== pagesCount) throw new NotUnderstood('The numbers of pages differ')
  return { pagesCount, info: readInfo(objects) }
}

/** A document that is made for the web tells the number of its pages at once. */
function readBeginning(file: PdfBytes): number | undefined {
  const beginning = file.read(0, 1024).toString('latin1')
  if (!beginning.startsWith('%PDF-')) throw new NotUnderstood('The document begins later')
  if (!beginning.includes('/Linearized')) return undefined
  const facts = toDictionary(file.parse(0, (parser) => parser.object()).value)
  const hasChangedSince = facts.get('L') !== file.size
  return hasChangedSince ? undefined : toWhole(facts.get('N'))
}

function countPages(objects: PdfObjects): number {
  const catalog = toDictionary(objects.resolve(objects.trailer.get('Root')))
  const root = toDictionary(objects.resolve(catalog.get('Pages')))
  const count = toWhole(objects.resolve(root.get('Count')))
  if (count > MAX_PAGES) throw new NotUnderstood('There are too many pages')
  // Some documents claim pages that they don't have. The last one exists if the numbers on the way to it add up.
  let branch = { tree: root, count }
  for (let depth = 0; depth < MAX_TREE_DEPTH; depth++) {
    branch = findLastBranch(objects, branch)
    if (!branch.tree.has('Kids')) return count
  }
  throw new NotUnderstood('The tree of pages is too deep, or contains itself')
}

const MAX_TREE_DEPTH = 64

interface Branch {
  tree: PdfDictionary
  count: number
}

const MAX_BRANCHES = 64 // to look at more would take longer than the engine

function findLastBranch(objects: PdfObjects, { tree, count }: Branch): Branch {
  const kids = toList(objects.resolve(tree.get('Kids')))
  const pagesBefore = kids.length === count ? count - 1 : 0 // a list of nothing but pages
  const others = kids.slice(pagesBefore)
  if (others.length > MAX_BRANCHES) throw new NotUnderstood('There are too many branches')
  const branches = others.map((kid) => readBranch(objects, kid))
  const last = branches.at(-1)
  const sum = branches.reduce((sum, branch) => sum + branch.count, pagesBefore)
  if (!last || sum !== count) throw new NotUnderstood('The number of pages is wrong')
  return last
}

function readBranch(objects: PdfObjects, kid: PdfValue): Branch {
  const tree = toDictionary(objects.resolve(kid))
  return { tree, count: tree.has('Kids') ? toWhole(objects.resolve(tree.get('Count'))) : 1 }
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
