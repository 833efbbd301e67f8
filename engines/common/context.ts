/*
 * Demands the plugin's context and the host's tools in one object.
 */
import type { PluginContext } from '../../base/plugin/context'
import type { HostTools } from '../../base/plugin/host-tools'

export type EngineContext = PluginContext & HostTools
