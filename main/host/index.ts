// What the other areas of the host use of this one.
export { appLogger, FileLogger } from './logger'
export * from './paths'
export { notify, push } from './push'
export { normalizeRequestError } from './request-error'
export type { GroupContext, Handler, Handlers, RequestGroup } from './requests'
export { readSetting, storeSetting } from './settings'
export * from './store/inside'
export * from './store/json-file'
