/*
 * The search form above the feed: a menu of groups, the categories of the chosen group, the search
 * terms and their scope. No field keeps a value of its own; each shows what the feed holds and
 * writes changes back to it, and the observers redraw. Submitting the form, by the button or by
 * Enter in the text field, runs `feed.search`.
 */
import { Button, Loader, Menu, Select, TextInput } from '@mantine/core'
import { Check, ChevronDown, RefreshCw } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { FormEvent } from 'react'
import { Icon } from '../../common/icon'
import { useText } from '../../common/texts'
import { ArxivCategories, type ArxivGroup } from '../categories'
import type { ArxivFeed } from '../feed'
import type { SearchType } from '../query'
import css from './arxiv-page.module.css'

export const QueryBar = observer(function QueryBar({ feed }: { feed: ArxivFeed }) {
  const t = useText()
  // Without a group all of arXiv is meant, and the select for categories is left out.
  const { group, query } = feed
  // The values go into the query string as they are. With `ti`, the terms "graph, tree" become
  // `ti:graph+AND+ti:tree`, whereas `id_list` fills a parameter of its own.
  const searchTypes: { value: SearchType; label: string }[] = [
    { value: 'all', label: t('sivu895', '全部') },
    { value: 'id_list', label: t('sivu891', 'ID') },
    { value: 'ti', label: t('sivu427', '标题') },
    { value: 'au', label: t('sivu847', '作者') },
  ]
  const searchHint = t('sivu890', '输入搜索词，多项以逗号分隔')
  // Without `preventDefault` the browser would submit the form itself and load the page anew.
  function submit(event: FormEvent) {
    event.preventDefault()
    void feed.search()
  }
  return (
    <form className={css.queryBar} onSubmit={submit}>
      <GroupMenu feed={feed} />
      {group && (
        <Select
          aria-label={t('sivu881', '分类')}
          w={240}
          allowDeselect={false}
          data={group.subCats.map(({ value, label }) => ({ value, label }))}
          value={query.category}
          onChange={(category) => category && feed.chooseCategory(category)}
        />
      )}
      <TextInput
        className={css.search}
        aria-label={searchHint}
        placeholder={searchHint}
        value={query.search}
        onChange={({ currentTarget }) => feed.edit({ search: currentTarget.value })}
      />
      <Select
        aria-label={t('sivu2733', '搜索范围')}
        w={104}
        allowDeselect={false}
        data={searchTypes}
        value={query.searchType}
        onChange={(searchType) => searchType && feed.edit({ searchType })}
      />
      <SearchButton feed={feed} />
    </form>
  )
})

const GroupMenu = observer(function GroupMenu({ feed }: { feed: ArxivFeed }) {
  const allLabel = useText()('sivu5420', '全部分类')
  return (
    <Menu position="bottom-start">
      <Menu.Target>
        <Button
          leftSection={<Icon icon="academicons:arxiv" size={16} />}
          rightSection={<ChevronDown size={12} />}
        >
          {feed.group?.label ?? allLabel}
        </Button>
      </Menu.Target>
      <Menu.Dropdown>
        <GroupItem feed={feed} label={allLabel} />
        <Menu.Divider />
        {ArxivCategories.map((group) => (
          <GroupItem key={group.value} feed={feed} group={group} label={group.label} />
        ))}
      </Menu.Dropdown>
    </Menu>
  )
})

interface GroupItemProps {
  feed: ArxivFeed
  /**
   * Missing for the entry that stands for all of arXiv.
   */
  group?: ArxivGroup
  label: string
}

/**
 * Groups are compared by identity, so the feed has to hold the very object from `ArxivCategories`.
 * When no group is chosen, `undefined === undefined` puts the check mark on the entry for all.
 */
const GroupItem = observer(({ feed, group, label }: GroupItemProps) => (
  <Menu.Item
    aria-current={group === feed.group}
    rightSection={group === feed.group && <Check size={16} />}
    onClick={() => feed.chooseGroup(group)}
  >
    {label}
  </Menu.Item>
))

/**
 * `isLoading` is read from the feed inside the observed render, so the sign follows the request.
 * The button stays enabled meanwhile, and a further submit calls `feed.search` again.
 */
const SearchButton = observer(function SearchButton({ feed: { isLoading } }: { feed: ArxivFeed }) {
  const t = useText()
  return (
    <Button
      type="submit"
      variant="filled"
      aria-busy={isLoading}
      leftSection={isLoading ? <Loader size={16} color="currentColor" /> : <RefreshCw size={16} />}
    >
      {t('sivu892', '搜索')}
    </Button>
  )
})
