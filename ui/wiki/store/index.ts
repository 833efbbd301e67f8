export type * from './types'
export { STOPPED, type WikiJob, type WikiJobKind } from './wiki-job'
export { WikiStore } from './wiki-store'
