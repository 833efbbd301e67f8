// The pages of the settings dialog, in the order of its side column. A new page is a line here.

import { Database, type LucideIcon, Network, Settings, Sparkles } from 'lucide-react'
import type { TextPair } from '../../common/texts'
import { PageCode } from '../../kit'
import { presetPage } from '../../plugins'
import type { SettingPageProps } from './page-props'

/**
 * A page that can be opened by its `value`, either directly in the column or inside a group.
 */
export interface SettingTab {
  /**
   * Requests to open a page use this name, and lookups take the first match, so it must be unique
   * across all groups. Renaming it breaks callers that pass the old one.
   */
  value: string
  label: TextPair
  /**
   * Wraps a function that imports the page, so loading this list doesn't load the modules of those
   * pages.
   */
  page: PageCode<SettingPageProps>
}

/**
 * A heading that folds its tabs. It has no page, and its `value` can't be used to open one.
 */
interface SettingGroup {
  value: string
  label: TextPair
  icon: LucideIcon
  /** A group without tabs is not shown. */
  tabs: SettingTab[]
}

/**
 * Code tells the two shapes apart by the presence of `tabs`, so a single page must not have that
 * property, not even an empty list.
 */
export type SettingEntry = (SettingTab & { icon: LucideIcon }) | SettingGroup

/**
 * The side column and the lookup below both read this array, so an entry added here appears in the
 * column and can also be opened by name.
 */
export const settingEntries: SettingEntry[] = [
  {
    value: 'common',
    label: ['sivu908', '通用设置'],
    icon: Settings,
    page: new PageCode(async () => (await import('../general/setting-general')).SettingGeneral),
  },
  {
    value: 'integration',
    label: ['sivu909', '三方集成'],
    icon: Sparkles,
    tabs: [
      {
        value: 'aiPlugin',
        label: ['sivu910', '插件中心'],
        page: new PageCode(async () => (await import('../plugins/plugin-management')).PluginManagement),
      },
      {
        value: 'agentService',
        label: ['sivu911', 'LLMs'],
        page: new PageCode(
          async () => (await import('../ai-services/agent-service-management')).AgentServiceManagement,
        ),
      },
      {
        value: 'aiAgent',
        label: ['sivu912', '提示词库'],
        page: presetPage,
      },
      {
        value: 'agentSkill',
        label: ['sivu913', '技能库'],
        page: new PageCode(async () => (await import('../skills/setting-agent-skill')).SettingAgentSkill),
      },
    ],
  },
  {
    value: 'centerData',
    label: ['sivu914', '数据中心'],
    icon: Database,
    tabs: [
      {
        value: 'dataSetting',
        label: ['sivu915', '数据同步'],
        page: new PageCode(async () => (await import('../sync/setting-sync')).SettingSync),
      },
      {
        value: 'backup',
        label: ['sivu916', '数据备份'],
        page: new PageCode(async () => (await import('../backup/setting-backup')).SettingBackup),
      },
      {
        value: 'spaceList',
        label: ['sivu917', '空间列表'],
        page: new PageCode(async () => (await import('../workspaces/settings-page')).SettingSpaceList),
      },
    ],
  },
  {
    value: 'proxy',
    label: ['sivu901', '代理设置'],
    icon: Network,
    page: new PageCode(async () => (await import('../proxy/http-proxy')).HttpProxy),
  },
]

/**
 * Groups are replaced by their tabs before the search: 'backup' is found inside 'centerData',
 * while 'centerData' itself gives undefined, as does an unknown name.
 */
export function findSettingTab(value: string): SettingTab | undefined {
  return settingEntries
    .flatMap((entry) => ('tabs' in entry ? entry.tabs : entry))
    .find((tab) => tab.value === value)
}
