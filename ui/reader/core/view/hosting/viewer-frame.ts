// Frames with the viewer page. One is loaded in advance: its scripts, and the workers that they start, take longer than
// reading a document.
import type { ViewerWindow } from '../../../../../base/pdf/types'
import { refuseBrowserKeys } from '../../../../common/browser-keys'
import css from './hosting.module.css'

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
  refuseBrowserKeys(source)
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

export function placeFrame(address: string, container: HTMLElement): ViewerFrame {
  if (spare?.address !== address) return loadFrame(address, container)
  const { frame } = spare
  spare = undefined
  container.moveBefore(frame.element, null) // moved in any other way a frame loads anew
  return frame
}

function loadFrame(address: string, container: ParentNode): ViewerFrame {
  const element = document.createElement('iframe')
  element.className = css.frame as string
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
  place.className = css.spare as string
  place.inert = true
  document.body.append(place)
  sparePlace = place.attachShadow({ mode: 'closed' })
  return sparePlace
}
