export type * from './types'
export type { WikiJob, WikiJobKind } from './wiki-job'
export { WikiStore } from './wiki-store'
