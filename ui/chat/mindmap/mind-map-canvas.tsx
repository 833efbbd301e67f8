import { Download, Locate, Maximize } from 'lucide-react'
import type { Markmap } from 'markmap-view'
import { useEffect, useMemo, useRef, useState } from 'react'
import { describeError } from '../../common/errors/describe-error'
import { useText } from '../../common/texts'
import { IconButton } from '../../kit'
import { exportMindMap } from './export-svg'
import css from './mind-map.module.css'
import { toTree } from './tree'

interface MindMapCanvasProps {
  outline: string
  /** Its place among the mind maps of the answer, when there are several. */
  ordinal?: number
  onOpenFullscreen?(): void
}

const MAX_SCALE = 4

/** A mind map that can be moved, zoomed and folded. */
export function MindMapCanvas({ outline, ordinal, onOpenFullscreen }: MindMapCanvasProps) {
  const t = useText()
  const svg = useRef<SVGSVGElement>(null)
  const [view, setView] = useState<Markmap>()
  const [error, setError] = useState<Error>()
  const tree = useMemo(() => toTree(outline), [outline])

  useEffect(() => {
    const { current } = svg
    if (!current || !tree) return
    let drawn: Markmap | undefined
    let isGone = false
    const resizing = new ResizeObserver(() => {
      if (!drawn) return
      void drawn.fit(1)
      limitZoom(drawn, current)
    })
    const draw = async () => {
      const { Markmap } = await import('markmap-view')
      if (isGone) return
      drawn = new Markmap(current, {
        duration: 0,
        maxInitialScale: 1,
        maxWidth: 320,
        autoFit: true, // The labels are measured again when their typeface has loaded.
        pan: false, // With it the wheel would move the map while zooming. Dragging moves it in any case.
      })
      // The default reads the size from the SVG's length units, which throws when the map is removed before the next
      // frame.
      drawn.zoom.extent(() => [
        [0, 0],
        [current.clientWidth, current.clientHeight],
      ])
      await drawn.setData(tree)
      if (isGone) return
      resizing.observe(current) // also reports the first size
      setView(drawn)
      setError(undefined)
    }
    draw().catch((reason: Error) => {
      console.warn('The mind map could not be drawn:', reason)
      if (!isGone) setError(reason)
    })
    return () => {
      isGone = true
      resizing.disconnect()
      drawn?.destroy()
    }
  }, [tree])

  /** After the user has moved or zoomed the map, it must not be fitted into its frame again. */
  const stopFitting = () => view?.setOptions({ autoFit: false })
  return (
    <div className={css.canvas}>
      <svg
        ref={svg}
        role="img"
        aria-label={t('sivu155', '思维导图')}
        onPointerDown={stopFitting}
        onWheel={stopFitting}
      />
      {error && (
        <p role="alert">{t('sivu353', '思维导图渲染失败：{{error}}', { error: describeError(error) })}</p>
      )}
      <div className={css.controls}>
        <IconButton label={t('sivu350', '恢复默认居中')} onClick={() => view?.fit(1)}>
          <Locate size={16} />
        </IconButton>
        <IconButton label={t('sivu351', '导出思维导图')} onClick={() => exportMindMap(view, ordinal)}>
          <Download size={16} />
        </IconButton>
        {onOpenFullscreen && (
          <IconButton label={t('sivu352', '全屏查看')} onClick={onOpenFullscreen}>
            <Maximize size={16} />
          </IconButton>
        )}
      </div>
    </div>
  )
}

/** At the limits the wheel scrolls the chat again. Without them a map could become too small or too large to be found. */
function limitZoom({ zoom, state: { rect } }: Markmap, { clientWidth, clientHeight }: SVGSVGElement) {
  const fittingScale = Math.min(clientWidth / (rect.x2 - rect.x1), clientHeight / (rect.y2 - rect.y1))
  zoom.scaleExtent([Math.min(fittingScale, 1) / 2, MAX_SCALE])
}
