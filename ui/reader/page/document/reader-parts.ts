/*
 * Gathers the view, the managers and the helper functions into one object, which `OpenDocument`
 * passes to the Reader it creates. The object is shared by all documents, so the view, keyboard
 * and focus entries are factories that build a new instance at each call.
 */
import { host } from '../../../common/host'
import { FocusManager } from '../../core/focus-manager'
import { KeyboardManager } from '../../core/keyboard-manager'
import { createPictures } from '../../core/pictures'
import type { ReaderParts } from '../../core/reader'
import type { ViewParts } from '../../core/view'
import { HostedView } from '../../core/view/hosting/hosting'
import { createPageLayer } from '../../core/view/page-layer'
import { measureTextAnnotationDimensions } from '../../core/view/text-measure'
import { createViewReports } from '../../core/view-reports'
import { joinLines } from '../../core/writing'
import { exportAnnotatedPDF } from '../../pdf-file/export-annotated-pdf'

const viewParts: ViewParts = {
  createLayer: createPageLayer,
  createPictures,
  exportAnnotatedPDF,
}

/** The parts of a Reader in the application. */
export const readerParts: ReaderParts = {
  createViewReports,
  createView: (options) => new HostedView(options, viewParts),
  createKeyboard: (reader) => new KeyboardManager({ reader }),
  createFocus: (reader) => new FocusManager({ reader }),
  measureText: measureTextAnnotationDimensions,
  // Without a result from the host the text is empty, while a rejected call is passed on to the
  // caller.
  async recognizeText(image) {
    const result = await host.app.ocr(image)
    return result ? joinLines(result.textBoxes.map(({ text }) => text)) : ''
  },
}
