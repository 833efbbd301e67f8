// Keeps the text of the speech page for the next start.
import { Transaction } from '@codemirror/state'
import { runInAction } from 'mobx'
import { z } from 'zod/mini'
import { parseJsonOrUndefined } from '../../base/extract-json'
import { keepDraft, readDraft } from '../library'
import { ALL_SPEAKER_KEYS } from './speakers'
import type { SpeechStore } from './speech-store'

const KEY = 'speech-draft'

const paragraph = z.object({
  id: z.string(),
  text: z.string(),
  speakerKey: z.optional(z.enum(ALL_SPEAKER_KEYS)),
})
/** Dubbing has paragraphs in place of the text. */
const storedDraft = z.union([z.object({ text: z.string() }), z.object({ paragraphs: z.array(paragraph) })])

export function restoreAndKeepDraft(store: SpeechStore) {
  const { data } = storedDraft.safeParse(parseJsonOrUndefined(readDraft(KEY)))
  if (data) show(store, data)
  keepDraft(KEY, () => {
    const { isDubbing, dubbing, document } = store
    if (isDubbing) return dubbing.paragraphs.length ? JSON.stringify({ paragraphs: dubbing.paragraphs }) : ''
    return document.text.length ? JSON.stringify({ text: document.text.toString() }) : ''
  })
}

function show(store: SpeechStore, draft: z.infer<typeof storedDraft>) {
  if ('text' in draft) {
    const annotations = Transaction.addToHistory.of(false) // Undoing must not remove the text.
    return store.document.dispatch({ changes: { from: 0, insert: draft.text }, annotations })
  }
  runInAction(() => {
    store.isDubbing = true
    store.dubbing.paragraphs = draft.paragraphs
  })
}
