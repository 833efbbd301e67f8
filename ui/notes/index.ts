// What other areas may use of the notes.
export * from './rich-text'
