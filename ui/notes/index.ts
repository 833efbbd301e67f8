// What other areas may use of the notes. Pages and panes are not here: their code loads when they are first shown.

export { LibraryExports } from './export/library-exports'
export { followNoteLink, isNoteRoute } from './note-link'
