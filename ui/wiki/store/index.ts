export type * from './types'
export type { WikiJob, WikiJobKind } from './wiki-job'
export { STOPPED, WikiStore } from './wiki-store'
