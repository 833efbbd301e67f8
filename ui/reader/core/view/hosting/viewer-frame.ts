// Frames with the viewer page. One is loaded in advance: its scripts, and the workers that they start, take longer than
// reading a document.
import type { ViewerWindow } from '../../../../../base/pdf/types'

export const viewerPage = new URL('pdf-viewer/web/viewer.html', document.baseURI).href

/** What the viewer page shall do, or leave to the reader. */
const viewerOptions = {
  isEvalSupported: false,
  historyUpdateUrl: false,
  textLayerMode: 1,
  sidebarViewOnLoad: 0,
  ignoreDestinationZoom: true,
  renderInteractiveForms: false,
  printResolution: 300,
  enableScripting: false,
  disablePreferences: true,
  disableHistory: true,
  enableXfa: false,
  hidesOwnAnnotations: true,
  viewerCssTheme: 1,
  defaultUrl: '',
}

window.addEventListener('webviewerloaded', (event) => {
  const { source } = (event as CustomEvent<{ source: ViewerWindow }>).detail
  for (const [name, value] of Object.entries(viewerOptions))
    source.PDFViewerApplicationOptions.set(name, value)
})

export interface ViewerFrame {
  element: HTMLIFrameElement
  loaded: Promise<void>
}

let spare: { address: string; frame: ViewerFrame } | undefined

/** For the next document. Call it when there is time. Resolves when the frame has loaded. */
export function prepareFrame(address: string): Promise<void> {
  if (spare?.address !== address) {
    spare?.frame.element.remove()
    spare = { address, frame: loadFrame(address, getSparePlace()) }
  }
  return spare.frame.loaded
}

export function placeFrame(address: string, container: HTMLElement, className: string): ViewerFrame {
  if (spare?.address !== address) return loadFrame(address, container, className)
  const { frame } = spare
  spare = undefined
  frame.element.className = className
  container.moveBefore(frame.element, null) // moved in any other way a frame loads anew
  return frame
}

function loadFrame(address: string, container: ParentNode, className = ''): ViewerFrame {
  const element = document.createElement('iframe')
  element.className = className
  element.src = address
  element.tabIndex = -1 // it lies before the reader's screens, whose own order of groups leads into it
  container.append(element)
  const loaded = new Promise<void>((resolve) => {
    element.addEventListener('load', () => resolve(), { once: true })
  })
  return { element, loaded }
}

let sparePlace: ShadowRoot | undefined

/** Out of sight, and in a tree of its own, where nobody takes the frame for that of a document. */
function getSparePlace(): ShadowRoot {
  if (sparePlace) return sparePlace
  const place = document.createElement('div')
  place.hidden = true
  document.body.append(place)
  sparePlace = place.attachShadow({ mode: 'closed' })
  return sparePlace
}
