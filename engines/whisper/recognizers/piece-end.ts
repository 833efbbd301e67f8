/** Written to the log after each piece, so that the reader of the log knows which lines belong to the piece. */
export const PIECE_END = '[piece recognised]'
