import { docxXmlToMarkdown, docxXmlToText } from './docx-markdown'
import type { LoadedDocument } from './loaded-document'
import { readEntry, withPackage } from './zip-package'

const NOTES = ['word/footnotes.xml', 'word/endnotes.xml']

/** Returns Markdown for a document with headings, and plain text for any other. */
export async function loadDocx(path: string): Promise<LoadedDocument> {
  // If the file is damaged, the second reader throws an error that says why.
  const xml = await readTextParts(path).catch(() => '')
  const markdown = docxXmlToMarkdown(xml)
  if (markdown) return { pageContent: markdown, metadata: { source: path, format: 'docx', structured: true } }
  return { pageContent: docxXmlToText(xml) || (await readWithMammoth(path)), metadata: { source: path } }
}

const readTextParts = (path: string): Promise<string> =>
  withPackage(path, async (contents) => {
    const notes = NOTES.filter((name) => contents.entries.has(name))
    const parts = ['word/document.xml', ...notes].map((name) => readEntry(contents, name))
    return (await Promise.all(parts)).map((part) => part.toString('utf8')).join('')
  })

/** This reader also finds a main part with another name. */
async function readWithMammoth(path: string): Promise<string> {
  const { default: mammoth } = await import('mammoth')
  return (await mammoth.extractRawText({ path })).value
}
