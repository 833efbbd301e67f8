// The view of one open PDF. `types.ts` says who does what.
export type * from './types'
