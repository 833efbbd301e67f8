// The controller of one open PDF. Filled in next; its state and what screens may call are there.
export type * from './reader-state'
