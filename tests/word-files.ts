// Word files for journeys and benchmarks, and the programs that judge those which Sivu writes.
import { execFile } from 'node:child_process'
import { basename, dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import type { Page } from 'playwright-core'

const run = promisify(execFile)

export const pandoc = async (...args: string[]) => (await run('pandoc', args, { maxBuffer: 1e8 })).stdout

/** Lets LibreOffice read a Word file and write it anew. Returns the copy's path; there is none if it refuses the file. */
export async function rewriteWithLibreOffice(path: string): Promise<string> {
  const folder = join(dirname(path), 'libreoffice')
  const profile = `-env:UserInstallation=${pathToFileURL(join(folder, 'profile'))}`
  await run('soffice', [
    profile,
    '--headless',
    '--convert-to',
    'docx:MS Word 2007 XML',
    '--outdir',
    folder,
    path,
  ])
  return join(folder, basename(path))
}

export async function chooseTranslationService(page: Page, url: string, modelId: string) {
  const input = { name: 'My Service', apiKey: 'k', sdkBaseURL: url, models: [{ id: modelId }] }
  await page.evaluate(async (input) => {
    await SIVU.agent.createService(input)
    await SIVU.setting.changeSetting('agentTranslateCached', { serviceId: 'my-service', lang: 'zh_cn' })
  }, input)
}

/** Starts the translation in the visible reader. */
export async function startTranslation(page: Page) {
  await page.getByRole('button', { name: 'Translate', exact: true }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Translate', exact: true }).click()
}

const RELATIONSHIPS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
export const NAMESPACES = `xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main" xmlns:r="${RELATIONSHIPS}"`

/** The entries of a file that tries to run scripts, to restyle the window and to load from `outside`. */
export function hostileDocx(outside: string): Record<string, string> {
  const css = `000;} * {background: url(${outside}/css)} body {outline: 7px solid} x {a:b`
  const link = (target: string, text: string) =>
    `<w:p><w:hyperlink ${target}>${textRun(text)}</w:hyperlink></w:p>`
  return docxEntries(
    [
      styledParagraph('Styled'),
      link('r:id="script"', 'script'),
      link('r:id="route"', 'route'),
      link('w:anchor="_Toc1"', 'contents'),
      '<w:altChunk r:id="chunk"/>',
      styledParagraph(`&lt;img src="${outside}/text" onerror="top.pwned=1"&gt;`),
    ].join(''),
    css,
    [
      relationship('script', 'hyperlink', 'javascript:top.pwned=1', 'External'),
      relationship('route', 'hyperlink', '#/sivu/trash', 'External'),
      relationship('chunk', 'aFChunk', 'chunk.html'),
    ],
    { 'word/chunk.html': `<script>top.pwned=1</script><img src="${outside}/chunk">` },
  )
}

/** Returns a paragraph in the colour that `docxEntries` gets. */
export const styledParagraph = (text: string) =>
  `<w:p><w:pPr><w:pStyle w:val="E"/></w:pPr>${textRun(text)}</w:p>`

/** The entries of the smallest Word file with that body. */
export const docxEntries = (body: string, color: string, related: string[] = [], parts = {}) => ({
  '_rels/.rels': relationships([relationship('main', 'officeDocument', 'word/document.xml')]),
  'word/_rels/document.xml.rels': relationships([relationship('styles', 'styles', 'styles.xml'), ...related]),
  'word/styles.xml': `<w:styles ${NAMESPACES}><w:style w:type="paragraph" w:styleId="E"><w:name w:val="E"/>
    <w:rPr><w:color w:val="${color}"/></w:rPr></w:style></w:styles>`,
  'word/document.xml': `<w:document ${NAMESPACES}><w:body>${body}</w:body></w:document>`,
  ...parts,
})

const textRun = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`

export const relationship = (id: string, type: string, target: string, mode = 'Internal') =>
  `<Relationship Id="${id}" Type="${RELATIONSHIPS}/${type}" Target="${target}" TargetMode="${mode}"/>`

const relationships = (all: string[]) =>
  `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${all.join('')}</Relationships>`
