// Lets text flow around pictures that float over it. Lines break elsewhere than on paper, so that such a picture would
// cover other words than its author saw. The renderer also puts all pictures with a measured position at the left.
import { elementsOf, wordAttribute } from './word-elements'

const A4_WIDTH_TWIPS = 11906
const MARGIN_TWIPS = 1440
const EMU_PER_TWIP = 635
const TWIPS_PER_POINT = 20
/** Larger pictures behind the text are the background of a page, such as that of a certificate. */
const MAX_LOGO_HEIGHT_EMU = 3_600_000 // 10 cm

export function placeFloatingPictures(source: Document) {
  const [pageSize, margins] = ['pgSz', 'pgMar'].map((name) => elementsOf(source, name)[0])
  const pageWidth = Number(wordAttribute(pageSize, 'w') ?? A4_WIDTH_TWIPS)
  const [left, right] = ['left', 'right'].map((side) => Number(wordAttribute(margins, side) ?? MARGIN_TWIPS))
  const textWidth = pageWidth - (left ?? 0) - (right ?? 0)

  for (const anchor of elementsOf(source, 'anchor')) {
    const find = (name: string) => [...anchor.children].find(({ localName }) => localName === name)
    const [position, extent, overlap] = [find('positionH'), find('extent'), find('wrapNone')]
    const isBehind = ['1', 'true'].includes(anchor.getAttribute('behindDoc') ?? '')
    if (!position || (overlap && isBehind && Number(extent?.getAttribute('cy')) > MAX_LOGO_HEIGHT_EMU))
      continue
    const make = (name: string) => source.createElementNS(position.namespaceURI, name)
    const isCentered = position.textContent.trim() === 'center'
    // Without a kind of wrapping, the renderer lets the text flow around a picture at the left or the right.
    if (isCentered) overlap?.replaceWith(make('wrapTopAndBottom'))
    else overlap?.remove()

    const offset = position.getElementsByTagNameNS('*', 'posOffset')[0]
    if (!offset) continue
    const width = position.getAttribute('relativeFrom') === 'page' ? pageWidth : textWidth
    const center = Number(offset.textContent) + Number(extent?.getAttribute('cx')) / 2
    const align = make('align')
    align.textContent = center > (width * EMU_PER_TWIP) / 2 ? 'right' : 'left'
    position.replaceChildren(align)
  }

  // The older format has a style sheet for each picture.
  for (const picture of elementsOf(source, 'imagedata')) {
    const { style } = document.createElement('i')
    style.cssText = picture.parentElement?.getAttribute('style') ?? ''
    if (style.position !== 'absolute') continue
    const center = points(style.marginLeft) + points(style.width) / 2
    const side = center > textWidth / TWIPS_PER_POINT / 2 ? 'right' : 'left'
    picture.parentElement?.setAttribute(
      'style',
      `width: ${style.width}; height: ${style.height}; float: ${side}`,
    )
  }
}

const points = (length: string) => Number.parseFloat(length) * (length.endsWith('in') ? 72 : 1) || 0
