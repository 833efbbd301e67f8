// Keeps the text of the speech page for the next start.
import { Transaction } from '@codemirror/state'
import { runInAction } from 'mobx'
import { z } from 'zod/mini'
import { parseJsonOrUndefined } from '../../base/extract-json'
import { keepDraft, readDraft } from '../library'
import { ALL_SPEAKER_KEYS } from './speakers'
import type { SpeechStore } from './speech-store'

const KEY = 'speech-draft'

const speakerKey = z.enum(ALL_SPEAKER_KEYS)
const paragraph = z.object({ id: z.string(), text: z.string(), speakerKey: z.optional(speakerKey) })
/** Dubbing has paragraphs in place of the text. The settings name its speakers only after they have spoken. */
const storedDraft = z.union([
  z.object({ text: z.string() }),
  z.object({ paragraphs: z.array(paragraph), speakerKeys: z.optional(z.array(speakerKey)) }),
])

export function restoreAndKeepDraft(store: SpeechStore) {
  const { data } = storedDraft.safeParse(parseJsonOrUndefined(readDraft(KEY)))
  if (data) show(store, data)
  keepDraft(KEY, () => {
    const { text } = store.document
    if (!store.isDubbing) return text.length ? JSON.stringify({ text: text.toString() }) : ''
    const { paragraphs } = store.dubbing
    return paragraphs.length ? JSON.stringify({ paragraphs, speakerKeys: store.speakers.keys }) : ''
  })
}

function show(store: SpeechStore, draft: z.infer<typeof storedDraft>) {
  if ('text' in draft) {
    const annotations = Transaction.addToHistory.of(false) // Undoing must not remove the text.
    return store.document.dispatch({ changes: { from: 0, insert: draft.text }, annotations })
  }
  runInAction(() => {
    store.isDubbing = true
    store.speakers.keys = draft.speakerKeys ?? store.speakers.keys
    store.dubbing.paragraphs = draft.paragraphs
  })
}
