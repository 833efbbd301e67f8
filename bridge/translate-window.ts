// What the main window and the quick-translate window say to each other through the host.
import type { LibraryFileRecord, OpenRecord, PushMessage } from './records'

export interface TextToTranslate {
  text: string
  curFile?: LibraryFileRecord | null
  /** The passage's place in the document, as its reader describes it. */
  translateAnnotation?: OpenRecord | null
}

export interface TranslateWindowRequest extends TextToTranslate {
  windowId: number
  /** Pixels from the asking window's corner. */
  sourceX: number
  sourceY: number
  /** Of the screen that shows the asking window. Only a page knows it. */
  workArea: { left: number; top: number; width: number; height: number }
}

export interface TranslateHistoryUpdate {
  fileId: string
  history: OpenRecord[]
}

/** One-way messages: name → payload. */
export interface TranslateWindowMessages {
  // From the main window
  'show-translate-window': TranslateWindowRequest
  /** Relayed to the quick-translate window when there is one, as are the next two. */
  'send-to-translate-window': PushMessage
  'active-file': LibraryFileRecord | null
  'update-translate-history': TranslateHistoryUpdate
  // From the quick-translate window
  'hide-translate-window': undefined
  'from-translate-window': PushMessage
}
