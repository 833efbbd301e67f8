/*
 * Draws the popup for a link or citation and decides when it closes. Internal links get a preview
 * that can be pressed to go to the target, external links get nothing, and other types get a list
 * of references. Closing is shared between this window, which watches the pointer with a timer,
 * and the frame with the pages, whose pointer events do not arrive here.
 */
import { UnstyledButton } from '@mantine/core'
import { type CSSProperties, useCallback, useEffect, useEffectEvent, useRef } from 'react'
import type { PageReference } from '../../../../base/pdf/types'
import { useText } from '../../../common/texts'
import type { OverlayPopup as OverlayPopupParams, ViewLocation } from '../../core/view'
import { FormattedText } from './formatted-text'
import css from './overlay-popup.module.css'
import { ViewPopup } from './view-popup'

interface OverlayPopupProps {
  params: OverlayPopupParams
  onOpenLink(url: string): void
  onNavigate(location: ViewLocation): void
  onClose(): void
}

const GAP_PX = 10
const CLOSE_DELAY_MS = 500

/** Shows the target of a link or the cited works without leaving the page. */
export function OverlayPopup({ params, onOpenLink, onNavigate, onClose }: OverlayPopupProps) {
  // Called before the returns below, because hooks have to run on every render, whatever the type.
  useCloseOnLeave(onClose)
  const { type, rect } = params
  if (type === 'external-link') return null
  if (type === 'internal-link') {
    const { destinationPosition: position } = params
    const follow = () => {
      onClose()
      onNavigate({ position })
    }
    // `pageIndex` counts from 0, so index 4 is announced as page 5.
    return <PreviewPopup params={params} pageNumber={position.pageIndex + 1} onFollow={follow} />
  }
  return (
    <ViewPopup rect={rect} padding={GAP_PX} className={`${type}-popup`}>
      <References references={params.references} onOpenLink={onOpenLink} />
    </ViewPopup>
  )
}

/**
 * Closes the popup when the pointer leaves it for another part of this window. While the pointer is over the pages,
 * which are in a frame, they close the popup.
 */
function useCloseOnLeave(onClose: () => void) {
  // Calls the `onClose` of the latest render, although the listener is attached only once.
  const close = useEffectEvent(onClose)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const onPointerOver = ({ target }: PointerEvent) => {
      // Entering the popup or the frame stops a pending close, so the pointer may cross the gap
      // between them within 500 ms.
      if ((target as Element).closest('.view-popup, iframe')) {
        clearTimeout(timer)
        timer = undefined
      } else timer ??= setTimeout(() => close(), CLOSE_DELAY_MS)
    }
    document.addEventListener('pointerover', onPointerOver)
    return () => {
      document.removeEventListener('pointerover', onPointerOver)
      // Without this, a pending timer could call `onClose` after the popup has gone.
      clearTimeout(timer)
    }
  }, [])
}

interface PreviewPopupProps extends Pick<OverlayPopupProps, 'params'> {
  pageNumber: number
  onFollow(): void
}

/** Shows a picture of the target page, scrolled so that the target is in the middle. */
function PreviewPopup({ params, pageNumber, onFollow }: PreviewPopupProps) {
  const t = useText()
  const { rect, image, width = 0, height = 0, x = 0, y = 0 } = params
  const box = useRef<HTMLDivElement>(null)
  const picture = useRef<HTMLImageElement>(null)
  // The target is given in pixels of a picture `width` wide, but the picture may be shown at
  // another size. With a width of 600 shown at 300, the scale is 0.5 and x = 400 becomes 200; a
  // box 200 wide then scrolls to 100. Without a picture element the scale is 1.
  const centre = useCallback(() => {
    const { current } = box
    const scale = (picture.current?.clientWidth ?? width) / width
    current?.scrollTo(x * scale - current.clientWidth / 2, y * scale - current.clientHeight / 2)
  }, [x, y, width])
  // Stands below the hooks, since their number must not change when an image arrives.
  if (!image) return null
  return (
    <ViewPopup rect={rect} padding={GAP_PX} className="preview-popup" onRender={centre}>
      <div
        ref={box}
        className={css.preview}
        style={{ '--picture-width': `${width}px` } as CSSProperties}
        dir="ltr"
        data-tabstop="1"
        tabIndex={-1}
      >
        <UnstyledButton
          className={css.target}
          tabIndex={-1}
          aria-label={t('sivu2389', '转到第 {{page}} 页', { page: pageNumber })}
          onClick={onFollow}
        >
          <img ref={picture} src={image} alt="" draggable={false} style={{ aspectRatio: width / height }} />
        </UnstyledButton>
      </div>
    </ViewPopup>
  )
}

interface ReferencesProps extends Pick<OverlayPopupProps, 'onOpenLink'> {
  references: PageReference[]
}

/**
 * Draws each work with its formatting and links if its characters are known, and otherwise as
 * plain text.
 */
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
