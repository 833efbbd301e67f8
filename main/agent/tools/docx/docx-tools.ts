// The tools that read Word documents.
import { docxRunText, readEntry, removeDuplicates, withPackage, type ZipPackage } from '../../../library'
import { type DocRef, resolveWorkspaceDocPath } from '../documents/doc-ref'
import { type LookupInput, lookupInput, replyForDocument } from '../documents/lookup'
import { optionalFlag, optionalInteger } from '../inputs'
import { isFileIn } from '../paths'
import { defineTool, type ToolContext } from '../tool'
import { renderDocxPreviewArtifacts } from './preview'
import {
  countElements,
  countPageBreaks,
  extractDocxSections,
  extractDocxTables,
  shortText,
} from './structure'

const MAIN_PART = 'word/document.xml'
/**
 * Keeps the inspection reply short. `docExtractTables` takes its limits from the input instead.
 */
const PREVIEW_TABLES = { maxTables: 5, maxRowsPerTable: 10, maxCellChars: 120 }
const MAX_MARGIN_TEXTS = 5
const MAX_MARGIN_CHARS = 240

/**
 * Sections, tables and breaks are counted in the main part, but images are counted as files under
 * word/media/, so a picture that is only linked adds nothing. The preview tables leave out `rows`
 * and keep the Markdown with the same cells.
 */
export const docInspect = defineTool({
  name: 'doc.inspect',
  description:
    'Inspect a .docx document for structure, headings, tables, images, headers, footers, and page-break signals.',
  input: { ...lookupInput, maxSections: optionalInteger(1, 50), maxSectionChars: optionalInteger(80, 1200) },
  run: (input, context) =>
    replyForArchive('doc.inspect', input, context, async (xml, archive) => ({
      structure: extractDocxSections(xml, input),
      layout: {
        tableCount: countElements(xml, 'w:tbl'),
        imageCount: [...archive.entries.keys()].filter((name) => name.startsWith('word/media/')).length,
        pageBreakCount: countPageBreaks(xml),
        sectionBreakCount: countElements(xml, 'w:sectPr'),
        headers: await readMarginTexts(archive, /^word\/header\d+\.xml$/i),
        footers: await readMarginTexts(archive, /^word\/footer\d+\.xml$/i),
      },
      preview: { firstTables: extractDocxTables(xml, PREVIEW_TABLES).map(({ rows, ...table }) => table) },
    })),
})

export const docExtractTables = defineTool({
  name: 'doc.extract_tables',
  description: 'Extract structured tables from a .docx document and return rows plus Markdown previews.',
  input: {
    ...lookupInput,
    maxTables: optionalInteger(1, 30),
    maxRowsPerTable: optionalInteger(1, 200),
    maxCellChars: optionalInteger(20, 4000),
  },
  run: (input, context) =>
    replyForArchive('doc.extract_tables', input, context, async (xml) => {
      const tables = extractDocxTables(xml, input)
      // `total` ignores the limits and tells the agent whether tables were left out: 12 tables
      // without `maxTables` give a total of 12 and 10 returned.
      return { total: countElements(xml, 'w:tbl'), returned: tables.length, tables }
    }),
})

/**
 * Success depends on the PDF alone. With LibreOffice but without Poppler, the reply is a success
 * with no images, and `missingDependencies` names pdftoppm if images were wanted.
 */
export const docRenderPreview = defineTool({
  name: 'doc.render_preview',
  description:
    'Render a .docx document to PDF and optional PNG previews using LibreOffice and poppler when available.',
  input: {
    ...lookupInput,
    renderImages: optionalFlag,
    maxPages: optionalInteger(1, 50),
    forceRebuild: optionalFlag,
  },
  run: (input, context) =>
    replyForDocx('doc.render_preview', input, context, async (path) => {
      // The tools that read the archive return an error object in this case, while this one
      // throws.
      if (!path) throw new Error('document source file not found')
      const artifacts = await renderDocxPreviewArtifacts(path, input, context)
      // `pdfPath` is absent when no PDF could be made. The default "" keeps the member in the
      // reply, and `success` is derived from it.
      const { previewDir, pdfPath = '', imagePaths, missing } = artifacts
      return {
        format: 'docx',
        previewDir,
        pdfPath,
        imagePaths,
        missingDependencies: missing,
        success: pdfPath !== '',
      }
    }),
})

/** `use` is called without a path when the file is missing or lies outside the workspace. */
const replyForDocx = (
  tool: string,
  input: LookupInput,
  { workspacePath }: ToolContext,
  use: (path: string | undefined) => Promise<object>,
) =>
  replyForDocument(input, workspacePath, async (file) => {
    // The type is checked before the path is resolved, so an old .doc file gets this message even
    // if it is missing from the disk.
    if (!isDocxWorkspaceDoc(file)) return { error: `${tool} currently supports .docx only` }
    const path = await resolveWorkspaceDocPath(file, workspacePath)
    return use(path && (await isFileIn(workspacePath, path)) ? path : undefined)
  })

/**
 * `use` runs only with non-empty XML, so the callers need no check for a missing main part. The
 * archive is passed along for parts such as headers.
 */
const replyForArchive = (
  tool: string,
  input: LookupInput,
  context: ToolContext,
  use: (xml: string, archive: ZipPackage) => Promise<object>,
) =>
  replyForDocx(tool, input, context, async (path) => {
    if (!path) return { error: 'failed to open .docx archive' }
    return withPackage(path, async (archive) => {
      // The duplicates are removed once, before any counting, so the sections, tables and breaks
      // of a reply all come from the same text.
      const xml = removeDuplicates(await readZipText(archive, MAIN_PART))
      // An absent main part and an empty one both arrive here as "" and give the same error.
      return xml ? { format: 'docx', ...(await use(xml, archive)) } : { error: `${MAIN_PART} not found` }
    })
  })

/**
 * Either sign is enough. A path such as "Report.DOCX " passes without a matching `ext`, because it
 * is trimmed and compared without regard to case.
 */
const isDocxWorkspaceDoc = ({ ext, path }: DocRef) => ext === '.docx' || /\.docx$/i.test(path.trim())

const readZipText = async (archive: ZipPackage, name: string): Promise<string> =>
  archive.entries.has(name) ? (await readEntry(archive, name)).toString('utf8') : ''

/**
 * The texts follow the order of the archive's entries, not the numbers in the part names.
 * `partName` must not have the `g` flag, because `test` would then continue from its last match
 * and could skip parts.
 */
async function readMarginTexts(archive: ZipPackage, partName: RegExp): Promise<string[]> {
  const texts: string[] = []
  for (const name of archive.entries.keys()) {
    // Blank parts are not added, so they do not use up the five places.
    if (texts.length === MAX_MARGIN_TEXTS) break
    // The name is tested first, so other parts of the archive are not read.
    const text =
      partName.test(name) && shortText(docxRunText(await readZipText(archive, name)), MAX_MARGIN_CHARS)
    if (text) texts.push(text)
  }
  return texts
}
