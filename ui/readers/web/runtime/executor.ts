// The page runtime: everything that Sivu does inside an outside page. This folder is bundled into one script, which is
// sent with every request and runs in the page's isolated world.
import { captureSelectionAnchor } from './anchors'
import { extractBlockMarkup, extractPageDocument, readPageMeta } from './blocks'
import { restoreAnnotationMarks } from './highlights'
import { enforceSameViewLinks } from './links'
import { applyBlockTranslations, restoreOriginalBlocks } from './translations'
import type { PageRuntimeRequest, PageRuntimeResults } from './types'

type Action = keyof PageRuntimeResults

const actions: { [Name in Action]: (payload: never[]) => PageRuntimeResults[Name] } = {
  'ensure-link-policy': enforceSameViewLinks,
  'get-meta': readPageMeta,
  'extract-document': extractPageDocument,
  'extract-block-markup': extractBlockMarkup,
  'get-snapshot': () => ({ meta: readPageMeta(), document: extractPageDocument() }),
  'apply-translations': applyBlockTranslations,
  'restore-original-content': restoreOriginalBlocks,
  'get-selection-anchor': captureSelectionAnchor,
  'restore-annotations': restoreAnnotationMarks,
  'print-page': () => {
    setTimeout(() => window.print()) // `print` returns only when its dialog closes, long after the script's timeout.
    return true
  },
}

export default function pageRuntimeExecutor({ action, payload }: PageRuntimeRequest) {
  if (!Object.hasOwn(actions, action)) return null
  return actions[action as Action]((Array.isArray(payload) ? payload : []) as never[])
}
