import { docxXmlToMarkdown } from './docx-markdown'
import type { LoadedDocument } from './loaded-document'
import { readEntry, withPackage } from './zip-package'

/** Returns Markdown for a document with headings, and plain text for any other. */
export async function loadDocx(path: string): Promise<LoadedDocument> {
  // If the file is damaged, the second reader throws an error that says why.
  const markdown = await readMarkdown(path).catch(() => '')
  if (markdown) return { pageContent: markdown, metadata: { source: path, format: 'docx', structured: true } }
  const { default: mammoth } = await import('mammoth')
  const { value } = await mammoth.extractRawText({ path })
  return { pageContent: value, metadata: { source: path } }
}

const readMarkdown = (path: string): Promise<string> =>
  withPackage(path, async (contents) => {
    const xml = await readEntry(contents, 'word/document.xml')
    return docxXmlToMarkdown(xml.toString('utf8'))
  })
