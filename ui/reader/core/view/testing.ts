// Creates a layer over artificial pages, for tests without a browser. Each letter is 10 by 10 points large.
import { vi } from 'vitest'
import { applyInverseTransform, applyTransform } from '../../../../base/pdf/geometry'
import type {
  AnnotationRecord,
  Matrix,
  NewAnnotation,
  PageChar,
  PageData,
  PageViewport,
  Rect,
  ToolType,
  ViewerPageView,
} from '../../../../base/pdf/types'
import { createTools } from '../initial-state'
import { createPageLayer } from './page-layer'
import type { PDFViewOptions, ViewHost } from './types'

const VIEW_BOX: Rect = [0, 0, 600, 800]
const PAGE_GAP = 20

interface PageOptions {
  /** One for each line; the first stands at the top. */
  lines?: string[]
  /** How the page is turned on the screen. */
  rotation?: 0 | 90 | 180 | 270
  /** The text is read only on request, and is evicted when another page is read. */
  isUnread?: boolean
}

/** The text begins at x = 0 and y = 700, with a line every 20 points. Spaces have no width. */
export function textPage(lines: readonly string[], pageIndex = 0): PageData {
  // Letters are laid out from left to right in the order of the string, whatever their script. The
  // list runs on across lines, so an offset is the index of a letter on the page and does not
  // count spaces.
  const chars: PageChar[] = []
  for (const [row, line] of lines.entries()) {
    let x = 0
    for (const c of line) {
      const last = chars.at(-1)
      if (c === ' ') {
        // A space leaves only flags on the letter before it: "a b" gives a at x = 0 and b at x =
        // 10, with offsets 0 and 1. A space before the first letter of the page leaves no trace.
        if (last) Object.assign(last, { spaceAfter: true, wordBreakAfter: true })
        continue
      }
      const rect: Rect = [x, 700 - row * 20, x + 10, 710 - row * 20]
      x += 10
      chars.push({ c, u: c, rect, inlineRect: rect, rotation: 0, pageIndex, offset: chars.length })
    }
    const last = chars.at(-1)
    if (last) Object.assign(last, { wordBreakAfter: true, lineBreakAfter: true })
  }
  return { chars, overlays: [], viewBox: VIEW_BOX }
}

export function startLayer(
  pages: PageOptions[],
  annotations: AnnotationRecord[] = [],
  { isBilingual = false } = {},
) {
  // Holds the text of each page, including the unread ones, so that ensurePageData can hand it out
  // later. The map below is what the layer sees as already read.
  const all = pages.map(({ lines = [] }, index) => textPage(lines, index))
  const data = new Map([...all.entries()].filter(([index]) => !pages[index]?.isUnread))
  const views = pages.map(({ rotation = 0 }, index) => pageView(index, rotation))
  const container = document.createElement('div')
  container.append(...views.map(({ div }) => div))
  document.body.replaceChildren(container)
  // The pages have no real layout here, so the page under the pointer is found from the rectangles
  // that pageView sets. A point in the gap between pages gives null.
  document.elementFromPoint = (x, y) => views.find(({ div }) => contains(div, x, y))?.div ?? null

  // Adding, selecting and the first two popups are passed back to the layer, as an application
  // would do. Updates and deletions are only recorded, so tests must look at those calls and not
  // expect the layer's annotations to change.
  const callbacks = {
    onAddAnnotation: vi.fn((annotation: NewAnnotation) => {
      // The number is the count of annotations before the addition, so the first one added to an
      // empty layer is "new0". These callbacks refer to the layer declared further down, so they
      // must not be called before createPageLayer has returned.
      const added = {
        ...annotation,
        id: `new${layer.annotations.length}`,
        dateModified: new Date().toISOString(),
      }
      layer.setAnnotations([...layer.annotations, added as AnnotationRecord])
      return added as AnnotationRecord
    }),
    mayEdit: vi.fn(() => true),
    onUpdateAnnotations: vi.fn(),
    onDeleteAnnotations: vi.fn(),
    onSelectAnnotations: vi.fn((ids: string[]) => layer.setSelectedAnnotationIDs(ids)),
    onSetSelectionPopup: vi.fn((popup) => layer.setSelectionPopup(popup)),
    onSetAnnotationPopup: vi.fn((popup) => layer.setAnnotationPopup(popup)),
    onSetOverlayPopup: vi.fn(),
    onSetDataTransferAnnotations: vi.fn(),
    onOpenLink: vi.fn(),
    onCopyText: vi.fn(),
    onOpenViewContextMenu: vi.fn(),
    onKeyDown: vi.fn(),
    onKeyUp: vi.fn(),
    onTabOut: vi.fn(),
  }
  const tools = createTools()
  // Only part of a host, forced into the type by the cast. The compiler will not report a member
  // that the layer starts to use and that is absent here.
  const host = {
    options: {
      ...callbacks,
      tools,
      annotations,
      tool: tools.pointer,
      selectedAnnotationIDs: [],
      readOnly: false,
      findState: { active: false, query: '' },
      isBilingual,
    } as unknown as PDFViewOptions,
    window,
    scrollContainer: container,
    application: {
      whenPagesDrawn: async () => {},
      pdfViewer: {
        currentPageNumber: 1,
        scroll: { lastX: 0, lastY: 0 },
        getPageView: (index: number) => views[index],
        // Reports all pages as visible, wherever they stand. The ids count from 1, whereas
        // getPageView and the keys of pageViews count from 0.
        _getVisiblePages: () => ({
          views: views.map((view) => ({ id: view.id, view, x: 0, y: topOf(view.id - 1) })),
        }),
      },
    },
    pageViews: new Map(views.map((view) => [view.id - 1, view])),
    pages: data,
    useDarkMode: false,
    find: {},
    getNewPageLabel: (index: number) => String(index + 1),
    navigate: vi.fn(),
    navigateToPosition: vi.fn(),
    annotationsChanged: vi.fn(),
    pinPageData: vi.fn(),
    async ensurePageData(pageIndex: number) {
      // Evicts before it adds, so at most one of the unread pages is present after a call, while
      // pages that were read from the start stay. The layer sees this at once, since the host
      // holds the same map.
      for (const [index, { isUnread }] of pages.entries()) if (isUnread) data.delete(index)
      data.set(pageIndex, all[pageIndex] as PageData)
      return all[pageIndex]
    },
    reportStats: vi.fn(),
  } as unknown as ViewHost
  const layer = createPageLayer(host)

  // Takes a point of the page and dispatches the event on that page's element, from where it
  // bubbles to the container. On the second page (10, 700) becomes the client position (10, 920):
  // 100 from the top of the page, plus 820. The event is returned so that a test can see whether
  // its default was prevented.
  const send = (
    type: string,
    [x, y]: [number, number],
    options: MouseEventInit & { pageIndex?: number } = {},
  ) => {
    const { pageIndex = 0, ...others } = options
    const view = views[pageIndex] as ViewerPageView
    const [left, top] = view.viewport.convertToViewportPoint(x, y)
    const at = { clientX: left, clientY: top + topOf(pageIndex) }
    // The caller's options come last and so override the pressed button and even the position.
    const event = new MouseEvent(type, { bubbles: true, cancelable: true, buttons: 1, ...at, ...others })
    // A plain MouseEvent lacks these members of pointer and drag events, so they are added by
    // hand.
    Object.assign(event, { getCoalescedEvents: () => [], dataTransfer: { dropEffect: 'move' } })
    view.div.dispatchEvent(event)
    return event
  }
  return {
    layer,
    callbacks,
    container,
    setTool: (type: ToolType) => layer.setTool(tools[type]),
    /** Drags between two points in the coordinates of their pages. */
    drag(
      from: [number, number],
      to: [number, number],
      options?: MouseEventInit & { pageIndex?: number; toPage?: number },
    ) {
      send('mousedown', from, options)
      // Without toPage the drag ends on the page where it began; if neither is given, send falls
      // back to page 0.
      const end = { ...options, pageIndex: options?.toPage ?? options?.pageIndex }
      // One move goes straight to the end, so no points in between are reported.
      send('pointermove', to, end)
      send('pointerup', to, end)
    },
    /** Drags with the events of the browser's own drag and drop. */
    carry(from: [number, number], to: [number, number]) {
      send('mousedown', from)
      send('dragover', to)
      send('dragend', to)
    },
    click(at: [number, number], options?: MouseEventInit) {
      send('mousedown', at, options)
      send('pointerup', at, options)
    },
    press(key: string, options: KeyboardEventInit = {}) {
      const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...options })
      container.dispatchEvent(event)
      return event
    },
  }
}

/**
 * Pages stand 820 apart even when turned. Both the elements' rectangles and the events use this,
 * so the two agree.
 */
const topOf = (pageIndex: number) => pageIndex * (VIEW_BOX[3] + PAGE_GAP)

function pageView(index: number, rotation: number): ViewerPageView {
  const [, , width, height] = VIEW_BOX
  // Each matrix takes page points, with y up, to pixels of the view, with y down. For (10, 700)
  // they give (10, 100), (700, 10), (590, 700) and (100, 590), in the order of the rotations.
  const transform = {
    0: [1, 0, 0, -1, 0, height],
    90: [0, 1, 1, 0, 0, 0],
    180: [-1, 0, 0, 1, width, 0],
    270: [0, -1, -1, 0, height, width],
  }[rotation] as Matrix
  // A quarter turn swaps the sides, so the view is 800 wide and 600 high.
  const size = rotation % 180 ? { width: height, height: width } : { width, height }
  const div = document.createElement('div')
  div.className = 'page'
  div.dataset.pageNumber = String(index + 1)
  div.getBoundingClientRect = () => new DOMRect(0, topOf(index), size.width, size.height)
  const viewport: PageViewport = {
    transform,
    rotation,
    ...size,
    scale: 1,
    viewBox: VIEW_BOX,
    convertToViewportPoint: (x, y) => applyTransform([x, y], transform),
    convertToPdfPoint: (x, y) => applyInverseTransform([x, y], transform),
  }
  return {
    id: index + 1,
    div,
    viewport,
    canvas: null,
    textLayerPromise: Promise.resolve(),
  } as unknown as ViewerPageView
}

function contains(element: Element, x: number, y: number) {
  const { left, top, right, bottom } = element.getBoundingClientRect()
  // The edges count as inside. That is unambiguous because the gap keeps pages from touching.
  return x >= left && x <= right && y >= top && y <= bottom
}
