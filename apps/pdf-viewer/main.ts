// The page that shows a PDF, in a frame of the reader. What it offers stands in `ui/reader/core/viewer-page.ts`.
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

/** Options that the window around this one sets now count for everything that follows. */
function announce() {
  const event = new CustomEvent('webviewerloaded', { detail: { source: window } })
  try {
    parent.dispatchEvent(event)
  } catch {
    window.dispatchEvent(event) // within a page of another origin
  }
}
