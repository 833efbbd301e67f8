// Types for the messages between the main window and the quick-translate window, which go through the host.
import type { LibraryFileRecord, OpenRecord, PushMessage } from './records'

export interface TextToTranslate {
  text: string
  curFile?: LibraryFileRecord | null
  /** The position of the passage in the document, in the form that its reader uses. */
  translateAnnotation?: OpenRecord | null
}

export interface TranslateWindowRequest extends TextToTranslate {
  windowId: number
  /** In pixels from the top left corner of the calling window. */
  sourceX: number
  sourceY: number
  /** The work area of the screen that shows the calling window. Only a page can read it. */
  workArea: { left: number; top: number; width: number; height: number }
}

interface TranslateHistoryUpdate {
  fileId: string
  history: OpenRecord[]
}

/** The one-way messages, each with its payload. */
export interface TranslateWindowMessages {
  // The main window sends the following messages.
  'show-translate-window': TranslateWindowRequest
  /** This message and the next two are passed on to the quick-translate window, if it exists. */
  'send-to-translate-window': PushMessage
  'active-file': LibraryFileRecord | null
  'update-translate-history': TranslateHistoryUpdate
  // The quick-translate window sends the following messages.
  'hide-translate-window': undefined
  'from-translate-window': PushMessage
}
