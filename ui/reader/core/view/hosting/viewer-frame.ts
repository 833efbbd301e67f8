// Creates the frames with the viewer page. One is loaded in advance, because its scripts and the workers that they
// start take longer than reading a document.
import type { ViewerWindow } from '../../../../../base/pdf/types'

export const viewerPage = new URL('pdf-viewer/web/viewer.html', document.baseURI).href

/** The options of the viewer page. They turn off what the reader does itself. */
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

/** Loads a frame for the next document. Call it when the window is idle. Resolves when the frame has loaded. */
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
  container.moveBefore(frame.element, null) // Any other way to move a frame reloads it.
  return frame
}

function loadFrame(address: string, container: ParentNode, className = ''): ViewerFrame {
  const element = document.createElement('iframe')
  element.className = className
  element.src = address
  // The frame comes before the reader's screens in the document. `FocusManager` leads into it in the right order.
  element.tabIndex = -1
  container.append(element)
  const loaded = new Promise<void>((resolve) => {
    element.addEventListener('load', () => resolve(), { once: true })
  })
  return { element, loaded }
}

let sparePlace: ShadowRoot | undefined

/**
 * Returns a hidden place for the spare frame. It is in a shadow tree, where nothing mistakes the frame for that of an
 * open document.
 */
function getSparePlace(): ShadowRoot {
  if (sparePlace) return sparePlace
  const place = document.createElement('div')
  place.hidden = true
  document.body.append(place)
  sparePlace = place.attachShadow({ mode: 'closed' })
  return sparePlace
}
