// Shared by the tools that work on one document: the inputs that name it, and the replies when it isn't found.
import type { z } from 'zod'
import { textOf } from '../../../../base/values'
import { optionalText } from '../inputs'
import { type DocRef, findWorkspaceDoc, loadWorkspaceDocs } from './doc-ref'

export const DOCUMENT_SCOPE = 'user_documents'

export const lookupInput = { fileId: optionalText, fileName: optionalText }

export type LookupInput = z.output<z.ZodObject<typeof lookupInput>>

interface DocumentKind {
  scope: string
  notFound: string
  classify?: string
}

const ANY_DOCUMENT: DocumentKind = { scope: DOCUMENT_SCOPE, notFound: 'document not found' }

/** Returns the reply for the document that the input names, with `scope` and `file` before what `use` returns. */
export async function replyForDocument(
  input: LookupInput,
  workspacePath: string,
  use: (file: DocRef) => Promise<object>,
  { scope, notFound, classify }: DocumentKind = ANY_DOCUMENT,
): Promise<object> {
  const query = { fileId: textOf(input.fileId), fileName: textOf(input.fileName) }
  if (!query.fileId && !query.fileName) return { scope, error: 'fileId or fileName is required' }
  const documents = await loadWorkspaceDocs(workspacePath)
  const file = findWorkspaceDoc(ofClass(documents, classify), query)
  return file ? { scope, file, ...(await use(file)) } : { scope, error: notFound, ...query }
}

/** Returns all documents when no class is given. */
export function ofClass(documents: readonly DocRef[], classify: string | undefined): readonly DocRef[] {
  const wanted = textOf(classify).toLowerCase()
  return wanted ? documents.filter((document) => document.classify === wanted) : documents
}
