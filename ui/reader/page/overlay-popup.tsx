/*
 * Draws the popup for a link or citation on a page, choosing by the type in `params`. An internal
 * link gets a scrollable picture of its target, an external link gets nothing, and any other type
 * gets a list of references. Both kinds of popup are placed by ViewPopup from the same `rect` and
 * gap.
 */
import { useCallback, useRef } from 'react'
import type { PageReference } from '../core/types'
import type { OverlayPopup as OverlayPopupParams } from '../core/view'
import { FormattedText } from './formatted-text'
import css from './overlay-popup.module.css'
import { ViewPopup } from './view-popup'

interface OverlayPopupProps {
  params: OverlayPopupParams
  onOpenLink(url: string): void
}

const GAP_PX = 10

/** What lies behind a link of the page, without going there. */
export function OverlayPopup({ params, onOpenLink }: OverlayPopupProps) {
  const { type, rect } = params
  if (type === 'internal-link') return <PreviewPopup params={params} />
  // This return also narrows `params` for TypeScript, so that `references` can be read below.
  if (type === 'external-link') return null
  return (
    <ViewPopup rect={rect} padding={GAP_PX} className={`${type}-popup`}>
      <References references={params.references} onOpenLink={onOpenLink} />
    </ViewPopup>
  )
}

/** A picture of the target, which is in the middle. */
function PreviewPopup({ params }: Pick<OverlayPopupProps, 'params'>) {
  const { rect, image, width = 0, height = 0, x = 0, y = 0 } = params
  const box = useRef<HTMLDivElement>(null)
  // Passed to ViewPopup as `onRender`, because the box has to be in the document before it can be
  // scrolled.
  const centre = useCallback(() => {
    const { current } = box
    // With x = 300 and a box 200 wide, it scrolls to 200, which leaves the target 100 from the
    // left edge. The browser limits a target near the edge of the picture to the scrollable range.
    current?.scrollTo(x - current.clientWidth / 2, y - current.clientHeight / 2)
  }, [x, y])
  if (!image) return null
  return (
    <ViewPopup rect={rect} padding={GAP_PX} className="preview-popup" onRender={centre}>
      <div ref={box} className={css.preview} dir="ltr" data-tabstop="1" tabIndex={-1}>
        <img src={image} alt="" draggable={false} style={{ width, height }} />
      </div>
    </ViewPopup>
  )
}

interface ReferencesProps extends Pick<OverlayPopupProps, 'onOpenLink'> {
  references: PageReference[]
}

const References = ({ references, onOpenLink }: ReferencesProps) => (
  <div className={css.references}>
    {references.map(({ text, chars }, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: the list of a popup never changes
      <div key={index} className={`reference-row ${css.reference}`}>
        {chars ? <FormattedText chars={chars} onOpenLink={onOpenLink} /> : text}
      </div>
    ))}
  </div>
)
