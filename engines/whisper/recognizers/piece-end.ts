/** Written to the log behind each piece, so that its reader knows which lines belong to the piece. */
export const PIECE_END = '[piece recognised]'
