// Keeps unsaved input in the forms of a recording's cues in the window's storage.
import { isEqual } from 'es-toolkit'
import { z } from 'zod/mini'
import type { TranscriptItem } from '../../../../base/subtitles/types'
import type { CueDraft } from '../edits/cue-edits'

/** The form in which one cue is edited. */
export interface CueForm {
  /**
   * The cue's own object, which stays the same when the text changes: it identifies the cue when others are added or
   * removed.
   */
  readonly timestamps: TranscriptItem['timestamps']
  /** The translation in the form. The user may switch to another one before saving. */
  readonly translateId: string | undefined
  /** Where the caret goes when the form opens. Undefined once it is there. */
  readonly caret?: number
  /** The fields that have been typed into; the others show the cue as it is. */
  readonly typed: Partial<CueDraft>
}

const timestamps = z.object({ from: z.string(), to: z.string() })

const storedForms = z.array(
  z.object({
    timestamps,
    translateId: z.optional(z.string()),
    typed: z.partial(z.extend(timestamps, { text: z.string(), translatedText: z.string() })),
  }),
)

const keyOf = (fileId: string) => `cue-forms-${fileId}`

export function storeForms(fileId: string, forms: readonly CueForm[]) {
  if (!forms.length) return localStorage.removeItem(keyOf(fileId))
  const stored = forms.map(({ timestamps, translateId, typed }) => ({ timestamps, translateId, typed }))
  localStorage.setItem(keyOf(fileId), JSON.stringify(stored))
}

/** Returns the stored forms whose cues still have the same times. */
export function readStoredForms(fileId: string, transcript: readonly TranscriptItem[]): CueForm[] {
  try {
    return storedForms.parse(JSON.parse(localStorage.getItem(keyOf(fileId)) ?? '[]')).flatMap((form) => {
      const cue = transcript.find((item) => isEqual(item.timestamps, form.timestamps))
      return cue ? [{ ...form, translateId: form.translateId, timestamps: cue.timestamps }] : []
    })
  } catch (error) {
    console.warn('What was typed into the forms of cues is unreadable:', error)
    return []
  }
}
