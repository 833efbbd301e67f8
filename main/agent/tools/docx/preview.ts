// Renders a Word document as a PDF and page images, which are stored in a folder beside it.
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { dirname, join, parse } from 'node:path'
import { pathToFileURL } from 'node:url'
import { ensureFolder, getAppPaths, reallyLiesIn } from '../../../host'
import { readPdfFacts } from '../../../library'
import { naturalOrder } from '../natural-order'
import { isFileIn, PathEscapeError } from '../paths'
import type { ToolContext } from '../tool'
import { libreOffice, pdftoppm, runLimited } from './programs'

const CONVERSION_TIMEOUT_MS = 120_000

/** By default LibreOffice loads every picture that a document links to, from this computer or from the web. */
const PROFILE_SETTINGS = `<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry">
  <item oor:path="/org.openoffice.Office.Common/Security/Scripting">
    <prop oor:name="BlockUntrustedRefererLinks" oor:op="fuse"><value>true</value></prop>
  </item>
</oor:items>`

/**
 * Without this filter LibreOffice detects the format from the content, and other formats have more ways to link to
 * files.
 */
const WORD_ONLY = '--infilter=MS Word 2007 XML'

export interface PreviewOptions {
  renderImages?: boolean
  maxPages?: number
  forceRebuild?: boolean
}

export interface DocxPreviewArtifacts {
  previewDir: string
  /** Absent when no PDF could be made. */
  pdfPath?: string
  imagePaths: string[]
  /** The programs that are needed but not installed. */
  missing: string[]
}

/** Names the files of one document's preview. */
class PreviewFiles {
  readonly folder: string
  readonly pdf: string
  /** pdftoppm adds "-", the page number and ".png". */
  readonly imagePrefix: string

  constructor(docx: string) {
    const { name } = parse(docx)
    this.folder = join(dirname(docx), 'docx-preview')
    this.pdf = join(this.folder, `${name}.pdf`)
    this.imagePrefix = join(this.folder, `${name}-page`)
  }

  async images(): Promise<string[]> {
    const paths = (await readdir(this.folder)).map((name) => join(this.folder, name))
    const isImage = (path: string) =>
      path.startsWith(this.imagePrefix) && /^-\d+\.png$/.test(path.slice(this.imagePrefix.length))
    return paths.filter(isImage).sort(naturalOrder)
  }

  async removeImages() {
    for (const path of await this.images()) await rm(path, { force: true })
  }
}

export async function renderDocxPreviewArtifacts(
  docx: string,
  { renderImages = true, maxPages = 12, forceRebuild = false }: PreviewOptions,
  { workspacePath, signal }: ToolContext,
): Promise<DocxPreviewArtifacts> {
  const files = new PreviewFiles(docx)
  const [converter, renderer] = await Promise.all([
    libreOffice.find(signal),
    renderImages ? pdftoppm.find(signal) : undefined,
  ])
  const missing = [
    ...(converter ? [] : [libreOffice.label]),
    ...(renderImages && !renderer ? [pdftoppm.label] : []),
  ]
  const nothing = { previewDir: files.folder, imagePaths: [], missing }
  if (!converter) return nothing
  if (!(await reallyLiesIn(workspacePath, files.folder))) throw new PathEscapeError(files.folder)
  await ensureFolder(files.folder)
  if (forceRebuild || !(await isFileIn(workspacePath, files.pdf)))
    await convert(converter, docx, files, signal)
  // LibreOffice also exits with 0 when it could not read the file.
  if (!(await isFileIn(workspacePath, files.pdf))) return nothing
  const imagePaths = renderer ? await renderPages(renderer, files, maxPages, signal) : []
  return { ...nothing, pdfPath: files.pdf, imagePaths }
}

/** Uses a temporary profile, because a LibreOffice that the user has open would otherwise take over the job. */
async function convert(command: string, docx: string, files: PreviewFiles, signal: AbortSignal) {
  await files.removeImages()
  await rm(files.pdf, { force: true })
  const profiles = join(getAppPaths().temp.path, 'docx-preview-profile')
  await ensureFolder(profiles)
  const profile = await mkdtemp(join(profiles, `sivu-docx-preview-${process.pid}-${Date.now()}-`))
  const args = [
    `-env:UserInstallation=${pathToFileURL(profile)}`,
    '--headless',
    WORD_ONLY,
    '--convert-to',
    'pdf',
  ]
  try {
    await ensureFolder(join(profile, 'user'))
    await writeFile(join(profile, 'user/registrymodifications.xcu'), PROFILE_SETTINGS)
    await runLimited(command, [...args, '--outdir', files.folder, docx], CONVERSION_TIMEOUT_MS, signal)
  } catch (error) {
    await rm(files.pdf, { force: true }) // The next call would reuse the incomplete file.
    throw error
  } finally {
    await rm(profile, { recursive: true, force: true, maxRetries: 3 })
  }
}

async function renderPages(command: string, files: PreviewFiles, maxPages: number, signal: AbortSignal) {
  const rendered = await files.images()
  const { pagesCount } = await readPdfFacts(files.pdf, signal)
  if (rendered.length >= Math.min(maxPages, pagesCount)) return rendered.slice(0, maxPages)
  await files.removeImages()
  const args = ['-png', '-f', '1', '-l', String(maxPages), files.pdf, files.imagePrefix]
  try {
    await runLimited(command, args, CONVERSION_TIMEOUT_MS, signal)
  } catch (error) {
    await files.removeImages()
    throw error
  }
  return files.images()
}
