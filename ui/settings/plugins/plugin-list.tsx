/*
 * Shows the plugins as a grid of cards below a search field, a category menu and an import button.
 * It keeps neither the filter nor the selection: both come from the parent, and changes go back
 * through callbacks. What is shown is worked out from them on each render. Without any entries,
 * loading lines or an invitation to import take the place of the whole list.
 */
import { Button, EmptyState, Select } from '@mantine/core'
import { Plus, Puzzle, Search } from 'lucide-react'
import { useState } from 'react'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { FormHead, LoadingLines, SearchField, toast } from '../../kit'
import { PluginCard } from './plugin-card'
import {
  ALL_CATEGORY,
  categoryOptions,
  filterEntries,
  type PluginEntry,
  type PluginFilter,
} from './plugin-entries'
import css from './plugins.module.css'

interface PluginListProps {
  entries: PluginEntry[]
  /** While false, an empty list may only mean that the plugins are still loading. */
  isLoaded: boolean
  language: string
  /**
   * Held by the parent, so it survives while a plugin's screen replaces this list.
   */
  filter: PluginFilter
  /**
   * Takes the complete filter, so a caller that changes one field must spread the rest.
   */
  onChangeFilter(filter: PluginFilter): void
  /**
   * The card to focus. It need not be among the cards that the filter lets through.
   */
  selectedId: string | undefined
  onSelect(pluginId: string): void
}

export function PluginList({
  entries,
  isLoaded,
  language,
  filter,
  onChangeFilter,
  selectedId,
  onSelect,
}: PluginListProps) {
  const t = useText()
  // Tests the unfiltered entries. A search without results goes on below, where the field stays
  // usable.
  if (entries.length === 0) {
    return (
      <>
        <FormHead title={t('sivu1071', 'AI 服务')} />
        {isLoaded ? <NoPlugins /> : <LoadingLines />}
      </>
    )
  }

  // Built from all entries, so neither the menu nor its counts change while the user types.
  const categories = categoryOptions(entries, t)
  // The chosen category disappears with its last plugin.
  const category = categories.some(({ value }) => value === filter.category) ? filter.category : ALL_CATEGORY
  // The fallback category applies to this render only. The parent's filter still holds the chosen
  // one, which takes effect again if the category returns before another is picked.
  const shown = filterEntries(entries, { ...filter, category }, language)
  return (
    <div className={css.list}>
      <FormHead title={t('sivu1071', 'AI 服务')}>
        <SearchField
          className={css.search}
          placeholder={t('sivu1066', '搜索插件')}
          leftSection={<Search size={16} />}
          value={filter.search}
          onChange={(search) => onChangeFilter({ ...filter, search })}
        />
        <Select
          className={css.category}
          aria-label={t('sivu881', '分类')}
          placeholder={t('sivu881', '分类')}
          data={categories}
          value={category}
          allowDeselect={false}
          onChange={(chosen) => onChangeFilter({ ...filter, category: chosen ?? ALL_CATEGORY })}
        />
        <ImportButton />
      </FormHead>
      {shown.length === 0 && (
        <EmptyState mt="xl" icon={<Search size={32} />} title={t('sivu1070', '未找到插件')} />
      )}
      <div className={css.grid}>
        {shown.map((plugin) => (
          <PluginCard
            key={plugin.pluginId}
            plugin={plugin}
            language={language}
            isSelected={plugin.pluginId === selectedId}
            onSelect={() => onSelect(plugin.pluginId)}
          />
        ))}
      </div>
    </div>
  )
}

function NoPlugins() {
  const t = useText()
  return (
    <EmptyState
      className={css.empty}
      icon={<Puzzle size={32} />}
      title={t('sivu2431', '还没有插件')}
      description={t('sivu2432', '插件可以翻译、解析、朗读和转写。导入一个 .zevar 文件即可开始。')}
    >
      <EmptyState.Actions>
        <ImportButton />
      </EmptyState.Actions>
    </EmptyState>
  )
}

/**
 * Used in the header and on the empty page. Each place has its own busy state.
 */
function ImportButton() {
  const t = useText()
  const { pluginStore } = useStores()
  const [isBusy, setBusy] = useState(false)

  // There are three outcomes besides a rejection: success, a reply that reports failure, and no
  // reply at all, which passes without a message.
  async function importPlugin() {
    setBusy(true)
    try {
      const reply = await pluginStore.importPlugin()
      if (reply?.success) toast.success(t('sivu195', '导入成功'), t('sivu1061', '插件已导入'))
      else if (reply) toast.error(t('sivu196', '导入失败'), reply)
    } catch (error) {
      toast.error(t('sivu196', '导入失败'), error)
    } finally {
      setBusy(false)
    }
  }

  return (
    <Button variant="filled" leftSection={<Plus size={16} />} loading={isBusy} onClick={importPlugin}>
      {t('sivu1072', '导入插件')}
    </Button>
  )
}
