// The parts of the notes that other areas may use. Pages and panes are not exported: their code loads on demand.

export { LibraryExports } from './export/library-exports'
export { followNoteLink, isNoteRoute } from './note-link'
