import type { InnerViewProps } from '../../kit'

/** Handed to every page; those with inner views use it. */
export interface SettingPageProps extends InnerViewProps {
  /** The plugin whose details are asked for. */
  aiPluginId?: string
  initialView: 'list' | 'retrieval'
  /** The AI service whose form is asked for. */
  agentServiceId?: string
}
