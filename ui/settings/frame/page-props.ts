import type { InnerViewProps } from '../../kit'

/** The properties that every page gets. Only pages with inner views need them. */
export interface SettingPageProps extends InnerViewProps {
  /** The plugin whose details should open. */
  aiPluginId?: string
  initialView: 'list' | 'retrieval'
  /** The AI service whose form should open. */
  agentServiceId?: string
}
