// AI services, and the documents that questions to them rest on.
import type { RequestGroup } from '../host'
import { presetRequests } from './presets'
import { retrievalRequests } from './retrieval'

export * from './answers'
export * from './audio'

export * from './services'

export const pluginRequests: RequestGroup = () => ({ ...retrievalRequests, ...presetRequests })
