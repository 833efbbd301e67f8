// The tools that find documents.
import { z } from 'zod'
import { textOf } from '../../../../base/values'
import { optionalInteger, optionalText } from '../inputs'
import { defineTool } from '../tool'
import { resolveToolWorkspace } from '../workspace'
import { type DocRef, loadWorkspaceDocs } from './doc-ref'
import { buildExcerpt } from './excerpt'
import { DOCUMENT_SCOPE, ofClass } from './lookup'
import { readDocumentText } from './text/document-text'

/**
 * A match in the metadata alone outranks one in the text alone, and both together give 5.
 */
const METADATA_SCORE = 3
const TEXT_SCORE = 2
const EXCERPT_CHARS = 260

export const docList = defineTool({
  name: 'doc.list',
  description: 'List user documents available in the current workspace.',
  input: {
    query: optionalText,
    classify: optionalText,
    sortBy: z.enum(['recent', 'name']).optional(),
    limit: optionalInteger(1, 200),
  },
  async run({ query, classify, sortBy, limit = 30 }, context) {
    const workspace = await resolveToolWorkspace(context)
    // Without a query the needle is empty, and every text includes the empty string, so nothing is
    // filtered out.
    const needle = textOf(query).toLowerCase()
    // Filtering makes a new array, which may be sorted in place. The loaded list itself is cached
    // and shared between calls, so its order must not change.
    const documents = ofClass(await loadWorkspaceDocs(workspace.workspacePath), classify)
      .filter((document) => matchesMetadata(document, needle))
      .sort(sortBy === 'name' ? byName : newestFirst)
    return { scope: DOCUMENT_SCOPE, ...workspace, total: documents.length, items: documents.slice(0, limit) }
  },
})

export const docSearch = defineTool({
  name: 'doc.search',
  description: 'Search user documents by keyword across metadata and cached text snippets.',
  input: {
    query: z.string(),
    classify: optionalText,
    limit: optionalInteger(1, 100),
    scanDocs: optionalInteger(1, 60),
  },
  async run({ classify, limit = 20, scanDocs = 30, ...input }, context) {
    const query = input.query.trim()
    if (!query) return { scope: DOCUMENT_SCOPE, total: 0, items: [], warning: 'query is required' }
    const workspace = await resolveToolWorkspace(context)
    // Without a class, ofClass returns the cached list itself, so it is sorted as a copy.
    const documents = ofClass(await loadWorkspaceDocs(workspace.workspacePath), classify).toSorted(
      newestFirst,
    )
    const hits = []
    // The limit applies before scoring, so an older document beyond scanDocs isn't found even by
    // its exact name.
    for (const document of documents.slice(0, scanDocs)) {
      // Extracting text can take long, so a cancelled call stops before the next document.
      context.signal.throwIfAborted()
      const hit = score(document, await readDocumentText(document, workspace.workspacePath), query)
      if (hit.score > 0) hits.push(hit)
    }
    // The sort is stable, so hits with equal scores stay in order from newest to oldest.
    hits.sort((first, second) => second.score - first.score)
    return { scope: DOCUMENT_SCOPE, ...workspace, query, total: hits.length, items: hits.slice(0, limit) }
  },
})

function score(document: DocRef, text: string, query: string) {
  const needle = query.toLowerCase()
  // The raw text comes first, so addresses of links can be found. The excerpt is cut from the
  // version that matched, because the phrase may be missing from the other.
  const found = [text, withoutMarkdownSigns(text)].find((one) => one.toLowerCase().includes(needle))
  return {
    ...document,
    score: (matchesMetadata(document, needle) ? METADATA_SCORE : 0) + (found ? TEXT_SCORE : 0),
    excerpt: found && buildExcerpt(found, query, EXCERPT_CHARS),
  }
}

/** The address of a link, or the backslash in "p \< 0.05", may stand within the phrase that is searched for. */
const withoutMarkdownSigns = (text: string) =>
  text.replace(/\[([^[\]]*)\]\([^()\s]*\)|\\([!-/:-@[-`{-~])/g, (_all, words = '', sign = '') => words + sign)

/**
 * The path counts too, so "md" matches each document under "/md/", whatever its name.
 */
const matchesMetadata = ({ name, path, ext, classify }: DocRef, needle: string) =>
  `${name} ${path} ${ext} ${classify}`.toLowerCase().includes(needle)

const byName = (first: DocRef, second: DocRef) => first.name.localeCompare(second.name)

/**
 * A record without a modification time, stored as 0, is ranked by its creation time.
 */
const newestFirst = (first: DocRef, second: DocRef) =>
  (second.mTime || second.cTime) - (first.mTime || first.cTime)
