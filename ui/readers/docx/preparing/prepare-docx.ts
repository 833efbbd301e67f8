// Changes the XML of a Word file in places where the renderer would fail, leave something out or draw it wrongly.
import JSZip from 'jszip'
import type { TextPair } from '../../../common/texts'
import { placeholder } from '../placeholder'
import { HAS_DIRECTION, markDirections } from './directions'
import { placeFloatingPictures } from './floating-pictures'
import { writeFormFields } from './form-fields'
import { separateFurigana } from './furigana'
import { toMathML } from './mathml'
import { moveRenderedBreaks } from './page-breaks'
import { StandIns } from './stand-ins'
import { placeTextBoxes } from './text-boxes'
import { replaceCharacters, unwrapText } from './unwrap-text'
import { elementsOf } from './word-elements'

const MAIN_PART = /^word\/document\d*\.xml$/ // Word on the web writes "document2.xml".
const STYLES_PART = /^word\/styles\d*\.xml$/
const PARTS = /^word\/(?:document|footnotes|endnotes|header|footer)\d*\.xml$/
/** Parts without any of what is changed here are not parsed, since that takes a moment for a long document. */
const NEEDS_CHANGES = new RegExp(
  [
    String.raw`<\w*:?(?:AlternateContent|sdt|customXml|smartTag|fldSimple|fldChar|ins|moveTo|bdo|dir)\b`,
    String.raw`<\w*:?(?:object|txbxContent|graphicData|imagedata|ruby|ptab|cr|oMath|lastRenderedPageBreak|bidiVisual)\b`,
    String.raw`</\w*:?hyperlink></\w*:?hyperlink>`, // A link in a link.
  ].join('|'),
)
/** Parts without text. The pages can be drawn without them. */
const DECORATION = /^(?:customXml|docProps)\/|^word\/(?:theme\/|(?:fontTable|settings|comments\w*)\.xml$)/

const EMU_PER_PIXEL = 9525

/** The kinds of drawings that the renderer leaves out, by the end of their namespace. */
const MISSING: [kind: RegExp, text: TextPair][] = [
  [/\/chart(ex)?$/, ['sivu5422', '此图表无法在这里显示']],
  [/\/diagram$/, ['sivu5423', '此图示无法在这里显示']],
]

export interface PreparedDocx {
  file: Blob
  standIns: StandIns
}

/** `textOnly` leaves out everything that can make the renderer fail beside the text. */
export async function prepareDocx(bytes: Uint8Array, { textOnly = false } = {}): Promise<PreparedDocx> {
  const standIns = new StandIns()
  const zip = await JSZip.loadAsync(bytes)
  let isChanged = textOnly
  if (textOnly) for (const path of Object.keys(zip.files)) if (DECORATION.test(path)) zip.remove(path)
  const stylesXml = (await zip.file(STYLES_PART)[0]?.async('string')) ?? ''
  const styles = HAS_DIRECTION.test(stylesXml) ? parseXml(stylesXml) : undefined
  for (const path of Object.keys(zip.files).filter((name) => PARTS.test(name))) {
    const xml = await zip.file(path)?.async('string')
    if (!xml || !(textOnly || styles || NEEDS_CHANGES.test(xml))) continue
    const source = parseXml(xml)
    if (source.querySelector('parsererror')) continue // The renderer reports the error.
    unwrapText(source)
    placeTextBoxes(source)
    placeFloatingPictures(source)
    separateFurigana(source)
    writeFormFields(source)
    replaceCharacters(source)
    markDirections(source, styles)
    if (MAIN_PART.test(path)) moveRenderedBreaks(source)
    replaceFormulas(source, standIns)
    replaceMissing(source, standIns)
    if (textOnly)
      for (const name of ['drawing', 'pict']) for (const one of elementsOf(source, name)) one.remove()
    zip.file(path, new XMLSerializer().serializeToString(source))
    isChanged = true
  }
  const file = isChanged ? await zip.generateAsync({ type: 'blob' }) : new Blob([new Uint8Array(bytes)])
  return { file, standIns }
}

const parseXml = (xml: string) => new DOMParser().parseFromString(xml, 'application/xml')

function replaceFormulas(source: Document, standIns: StandIns) {
  for (const name of ['oMathPara', 'oMath']) {
    for (const formula of [...source.getElementsByTagNameNS('*', name)])
      formula.replaceWith(standIns.mark(source, toMathML(formula)))
  }
}

function replaceMissing(source: Document, standIns: StandIns) {
  for (const data of [...source.getElementsByTagNameNS('*', 'graphicData')]) {
    const uri = data.getAttribute('uri') ?? ''
    const [, text] = MISSING.find(([kind]) => kind.test(uri)) ?? []
    const run = data.closest('r')
    if (!text || !run) continue
    run.before(standIns.mark(source, placeholder(text, sizeOf(data))))
    data.closest('drawing')?.remove()
  }
}

function sizeOf(data: Element) {
  const extent = data.parentElement?.parentElement?.getElementsByTagNameNS('*', 'extent').item(0)
  const pixels = (name: string) => Number(extent?.getAttribute(name)) / EMU_PER_PIXEL
  return { width: pixels('cx'), height: pixels('cy') }
}
