// Exports a mind map as an SVG file: the whole map, at its natural size and in light colours.
import type { Markmap } from 'markmap-view'
import { messageOf } from '../../../base/values'
import { host } from '../../common/host'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'
import css from './mind-map.module.css'

const FAILURE_NOTICE_MS = 60_000
const MARGIN_PX = 24
const COLOURS = {
  color: '#111827',
  '--markmap-text-color': '#111827',
  '--markmap-code-color': '#111827',
  '--markmap-code-bg': '#f3f4f6',
  '--markmap-circle-open-bg': '#ffffff',
  '--markmap-highlight-node-bg': '#e2e8f0',
}

/**
 * Errors from the dialog, the drawing or the writing of the file end in the catch below and become
 * a notice. A closed dialog is not an error and ends the export silently. An `ordinal` of 2 adds
 * “-2” to the suggested name, and without one nothing is added.
 */
export async function exportMindMap(view: Markmap | undefined, ordinal?: number) {
  try {
    if (!view) throw new Error(storeMessage('sivu354', '思维导图尚未就绪，请稍后再试。'))
    // Windows does not allow colons in file names, so a time such as 10:20:30.456Z becomes
    // 10-20-30-456Z.
    const time = new Date().toISOString().replace(/[:.]/g, '-')
    const chosen = await host.openDialog('showSaveDialogSync', {
      title: storeMessage('sivu357', '导出思维导图（SVG）'),
      defaultPath: `mindmap-${time}${ordinal ? `-${ordinal}` : ''}.svg`,
      filters: [{ name: storeMessage('sivu358', 'SVG 文件'), extensions: ['svg'] }],
    })
    if (!chosen || Array.isArray(chosen) || !chosen.path) return
    // The user may type a name without the extension: “map” becomes “map.svg”, while “map.SVG”
    // stays as it is.
    const path = /\.svg$/i.test(chosen.path) ? chosen.path : `${chosen.path}.svg`
    await host.file.saveExtFile(path, { fileName: '', data: toSvgFile(view), ext: 'svg' }, true)
    toast.success(storeMessage('sivu359', '思维导图导出成功'))
  } catch (error) {
    console.error('[mindmap] export failed', error)
    reportFailure(error)
  }
}

function reportFailure(error: unknown) {
  const reason = messageOf(error) || storeMessage('sivu7', '未知错误')
  // The reason has a line of its own above the call trace. If something other than an `Error` was
  // thrown, the reason is all there is.
  const description = error instanceof Error && error.stack ? `${reason}\n${error.stack}` : reason
  // Nothing waits for this promise after the click, so a failed copy has to be caught here or it
  // would be an unhandled rejection.
  const copy = () =>
    host
      .copyToClipboard(description)
      .catch((cause) => console.error('[mindmap] copy error text failed', cause))
  toast({
    title: storeMessage('sivu360', '思维导图导出失败'),
    description,
    variant: 'destructive',
    className: css.exportFailure,
    duration: FAILURE_NOTICE_MS,
    action: { label: storeMessage('sivu361', '复制错误'), onClick: copy },
  })
}

function toSvgFile(view: Markmap): string {
  const drawn = view.svg.node() as SVGSVGElement
  // All changes below are made to the clone, so the map on the screen keeps its zoom, position and
  // colours.
  const copy = drawn.cloneNode(true) as SVGSVGElement
  const { x1, y1, x2, y2 } = view.state.rect
  // The rectangle holds the bounds of the map in its own coordinates. With x1 = -10 and x2 = 190,
  // the width is 200 plus two margins of 24, which makes 248.
  const width = Math.max(1, Math.ceil(x2 - x1 + 2 * MARGIN_PX))
  const height = Math.max(1, Math.ceil(y2 - y1 + 2 * MARGIN_PX))
  // Replaces the zoom and position that the user had chosen. With x1 = -10, the shift is 24 + 10 =
  // 34, which puts the left edge of the map exactly at the margin. Only the outer group is a
  // direct child, and the groups inside it keep their own transforms.
  copy
    .querySelector(':scope > g')
    ?.setAttribute('transform', `translate(${MARGIN_PX - x1},${MARGIN_PX - y1})`)
  copy.setAttribute('viewBox', `0 0 ${width} ${height}`)
  copy.setAttribute('width', `${width}`)
  copy.setAttribute('height', `${height}`)
  // As inline properties of the root element, the colours are written into the file and outrank
  // ordinary style rules that set them on the same element.
  for (const [name, colour] of Object.entries(COLOURS)) copy.style.setProperty(name, colour)

  // The namespace is needed, because `createElement` would make an unknown HTML element that is
  // not drawn.
  const paper = document.createElementNS('http://www.w3.org/2000/svg', 'rect')
  for (const [name, value] of Object.entries({ width, height, fill: '#ffffff' }))
    paper.setAttribute(name, `${value}`)
  // SVG paints its elements in document order, so the paper must come first to lie behind the map.
  copy.prepend(paper)
  // The serialiser writes well-formed XML, also for HTML inside the nodes, where a `<br>` has to
  // be closed.
  return `<?xml version="1.0" encoding="UTF-8"?>\n${new XMLSerializer().serializeToString(copy)}`
}
