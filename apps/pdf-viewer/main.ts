// The page that shows a PDF in a frame of the reader. `ui/reader/core/viewer-page.ts` describes its interface.
import type { ViewerPageView, ViewerWindow } from '../../base/pdf/viewer-page'
import { Application } from './application'
import { ViewerOptions } from './options'

const page = window as unknown as ViewerWindow

const options = new ViewerOptions()
page.PDFViewerApplicationOptions = options
announce()
page.PDFViewerApplication = new Application(options, {
  onAttachPage: (view: ViewerPageView) => page.onAttachPage?.(view),
  onDetachPage: (view: ViewerPageView) => page.onDetachPage?.(view),
})

/** Lets the surrounding window set options before the application starts. */
function announce() {
  const event = new CustomEvent('webviewerloaded', { detail: { source: window } })
  try {
    parent.dispatchEvent(event)
  } catch {
    window.dispatchEvent(event) // The surrounding page has another origin.
  }
}
