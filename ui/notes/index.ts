// What other areas may use of the notes. Pages and panes are not here: their code loads when they are first shown.

export { followNoteLink, isNoteRoute } from './note-link'
