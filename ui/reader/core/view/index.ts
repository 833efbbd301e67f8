// The view of one open PDF. `types.ts` describes its parts.
export type * from './types'
