// A Word file as LibreOffice writes it: three pages under three headings, a table and a page header.
import { execFile } from 'node:child_process'
import { copyFile, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'

/**
 * The prefixes in this list are also the last word of their URN, so one template serves them. `fo`
 * and `draw` stand for other words there and are declared where they are used.
 */
const NAMESPACES = ['office', 'style', 'text', 'table']
  .map((name) => `xmlns:${name}="urn:oasis:names:tc:opendocument:xmlns:${name}:1.0"`)
  .join(' ')

/**
 * The style name must match the one defined in `sourceWith`, whose page break before the paragraph
 * puts each heading on a new page. The text goes into the XML unescaped, so it may hold no markup
 * characters.
 */
const heading = (text: string) =>
  `<text:h text:style-name="Heading_20_1" text:outline-level="1">${text}</text:h>`
const row = (...cells: string[]) =>
  `<table:table-row>${cells.map((text) => `<table:table-cell><text:p>${text}</text:p></table:table-cell>`).join('')}</table:table-row>`

/**
 * The picture is anchored as a character, so the frame has to stand inside a paragraph. The file
 * is linked and not embedded; as a file URL its path is absolute and doesn't depend on the folder
 * in which soffice runs.
 */
const linkedPicture = (path: string) =>
  `<draw:frame xmlns:draw="urn:oasis:names:tc:opendocument:xmlns:drawing:1.0" text:anchor-type="as-char">
    <draw:image xmlns:xlink="http://www.w3.org/1999/xlink" xlink:href="${pathToFileURL(path)}"/>
  </draw:frame>`

const sourceWith = (picture: string) => `<?xml version="1.0" encoding="UTF-8"?>
<office:document ${NAMESPACES} xmlns:fo="urn:oasis:names:tc:opendocument:xmlns:xsl-fo-compatible:1.0"
  office:version="1.2" office:mimetype="application/vnd.oasis.opendocument.text">
  <office:styles>
    <style:style style:name="Heading_20_1" style:display-name="Heading 1" style:family="paragraph">
      <style:paragraph-properties fo:break-before="page"/>
    </style:style>
  </office:styles>
  <office:automatic-styles><style:page-layout style:name="page"/></office:automatic-styles>
  <office:master-styles>
    <style:master-page style:name="Standard" style:page-layout-name="page">
      <style:header><text:p>Orchard report</text:p></style:header>
    </style:master-page>
  </office:master-styles>
  <office:body><office:text>
    ${heading('Harvest')}<text:p>Apples did well.</text:p>
    <table:table>
      <table:table-column table:number-columns-repeated="2"/>${row('Fruit', 'Tons')}${row('Apples', '12')}
    </table:table>
    ${heading('Outlook')}<text:p>Pears come next.</text:p>
    ${heading('Appendix')}<text:p>Nothing further.${picture}</text:p>
  </office:text></office:body>
</office:document>`

/** With `picture`, the last page links to that file. */
export async function writeWordFile(path: string, picture?: string): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), 'sivu-word-'))
  try {
    await writeFile(join(folder, 'report.fodt'), sourceWith(picture ? linkedPicture(picture) : ''))
    // A profile of its own keeps this run apart from a LibreOffice that is already open and from
    // parallel calls, which would otherwise compete for the same user profile.
    const profile = `-env:UserInstallation=${pathToFileURL(join(folder, 'profile'))}`
    // Without an output folder, soffice writes report.docx into its working directory, which is
    // the temporary folder.
    const args = [profile, '--headless', '--convert-to', 'docx', 'report.fodt']
    await promisify(execFile)('soffice', args, { cwd: folder })
    // If the conversion has left no document, this copy rejects, so the caller doesn't go on
    // without a file.
    await copyFile(join(folder, 'report.docx'), path)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
