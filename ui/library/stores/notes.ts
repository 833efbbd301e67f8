import type { NoteData } from '../../common/types'

/** Sorts the list in place. The note that was changed last comes first. */
export const sortNoteData = (notes: NoteData[]): NoteData[] =>
  notes.sort((a, b) => (b.updateTime ?? b.createTime) - (a.updateTime ?? a.createTime))

/** Returns the list with a saved note. Of a known note only the text and the link to a document change. */
export function withSavedNote(notes: NoteData[], note: NoteData, workspaceId: string, now: number) {
  const { noteId, content, title, quotes } = note
  const known = notes.find((one) => one.noteId === noteId)
  const saved: NoteData = known
    ? { ...known, content, title, quotes, ...linkOf(note), updateTime: now }
    : { ...note, workspaceId, createTime: now, updateTime: now }
  return sortNoteData([...notes.filter((one) => one !== known), saved])
}

/** A field without a value clears the link, a missing field keeps it. */
const linkOf = (note: NoteData) =>
  Object.fromEntries(
    ['linkedFileId', 'linkedFileName'].filter((key) => key in note).map((key) => [key, note[key]]),
  )

/**
 * Returns a function that applies the changes of a screen's copy to the latest list. The copy itself must not replace
 * the list, because another editor may have saved its note after the copy was taken.
 */
export function changesBetween(before: NoteData[], after: NoteData[]): (notes: NoteData[]) => NoteData[] {
  const known = new Map(before.map((note) => [note.noteId, note]))
  const kept = new Set(after.map(({ noteId }) => noteId))
  const isChanged = (note: NoteData) => {
    const present = known.get(note.noteId)
    return note !== present && !(present && note.updateTime < present.updateTime)
  }
  const changed = new Map(after.filter(isChanged).map((note) => [note.noteId, note]))
  return (notes) => {
    const isDropped = ({ noteId }: NoteData) => known.has(noteId) && !kept.has(noteId)
    const others = notes.filter((note) => !isDropped(note) && !changed.has(note.noteId))
    return sortNoteData([...others, ...changed.values()])
  }
}
