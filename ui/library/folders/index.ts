// Folders wherever they are shown or chosen, and documents on their way into them.
export * from './drag-data'
