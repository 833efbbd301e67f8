export type * from './types'
export { STOPPED, type WikiJob } from './wiki-job'
export { WikiStore } from './wiki-store'
