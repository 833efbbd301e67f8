import { docxXmlToMarkdown } from './docx-markdown'
import type { LoadedDocument } from './loaded-document'
import { readEntry, withPackage } from './zip-package'

/** Markdown for a document with headings, bare text for any other. */
export async function loadDocx(path: string): Promise<LoadedDocument> {
  const markdown = await readMarkdown(path).catch(() => '') // the other reader says what is wrong with the file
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
