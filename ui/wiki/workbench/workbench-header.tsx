/*
 * Names the wiki and its shown page, counts sources and pages, and holds the switch between the
 * panels and the deletion of the wiki. It has no state of its own: values come from the workbench
 * and the list of wikis from the store, and choices go back through the workbench's methods. Being
 * observers, the parts redraw when these change.
 */
import { Breadcrumbs, Button, Menu, SegmentedControl } from '@mantine/core'
import { Check, ChevronDown, ChevronRight, Trash2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useStores } from '../../common/inject'
import { confirm, IconButton, titleWhenCut } from '../../kit'
import type { Workbench } from './workbench'
import css from './workbench.module.css'

/**
 * The values are those of the workbench's narrowPanel, which the page also sets as a data
 * attribute on the element around both panels. The type rejects a value that the workbench does
 * not know.
 */
const panels: { value: Workbench['narrowPanel']; label: string }[] = [
  { value: 'work', label: '工作台' },
  { value: 'content', label: '页面' },
]

export const WorkbenchHeader = observer(function WorkbenchHeader({ workbench }: { workbench: Workbench }) {
  const { wikiId, page, pages, sources, description } = workbench
  // The title of the shown page goes first, then the wiki's description. The hint appears only
  // when the description is null or undefined.
  const about = page?.title ? `当前页面：${page.title}` : (description ?? '先创建学习档案，再接入资料来源。')
  // The second counter is a part of the first: with 5 sources of which 2 failed, it reads at most
  // 3. Without a wiki there is nothing to delete, so that button is left out.
  return (
    <header className={css.head}>
      <div className={css.names}>
        <Breadcrumbs separator={<ChevronRight size={14} />} separatorMargin={6}>
          <span>Wiki</span>
          <WikiName workbench={workbench} />
        </Breadcrumbs>
        <small {...titleWhenCut}>{about}</small>
      </div>
      <SegmentedControl
        className={css.panelChoice}
        aria-label="学习工作台"
        data={panels}
        value={workbench.narrowPanel}
        onChange={workbench.setNarrowPanel}
      />
      <Counter label="资料" count={sources.length} />
      <Counter label="已索引" count={sources.filter(({ status }) => status === 'indexed').length} />
      <Counter label="页面" count={pages.length} />
      {wikiId && (
        <IconButton label="删除知识库" onClick={() => askAndDelete(workbench)}>
          <Trash2 size={16} />
        </IconButton>
      )}
    </header>
  )
})

const Counter = ({ label, count }: { label: string; count: number }) => (
  <span className={css.counter}>
    {label}
    <sup>{count}</sup>
  </span>
)

/** Shows the wiki's name, as a menu if there are several wikis, which a sync may bring from other computers. */
const WikiName = observer(function WikiName({ workbench }: { workbench: Workbench }) {
  const { wikiData } = useStores().wikiStore
  const { name } = workbench
  // With one wiki or none there is nothing to switch to, so the name stays plain text.
  if (wikiData.length < 2) return <b {...titleWhenCut}>{name}</b>
  // Inside the list, `name` is that of the item and hides the current wiki's name, which the
  // button shows. The current item has a check mark for the eye and aria-current for screen
  // readers; undefined leaves the attribute out of the others.
  return (
    <Menu position="bottom-start">
      <Menu.Target>
        <Button
          variant="subtle"
          size="compact-sm"
          className={css.wikiChoice}
          rightSection={<ChevronDown size={14} />}
        >
          <b {...titleWhenCut}>{name}</b>
        </Button>
      </Menu.Target>
      <Menu.Dropdown>
        {wikiData.map(({ wikiId, name }) => (
          <Menu.Item
            key={wikiId}
            rightSection={wikiId === workbench.wikiId && <Check size={16} />}
            aria-current={wikiId === workbench.wikiId || undefined}
            onClick={() => workbench.showWiki(wikiId)}
          >
            {name}
          </Menu.Item>
        ))}
      </Menu.Dropdown>
    </Menu>
  )
})

/**
 * The deletion waits for a yes. It passes no id, since the workbench knows its own wiki.
 */
async function askAndDelete(workbench: Workbench) {
  const isSure = await confirm({
    title: `删除“${workbench.name}”？`,
    text: '所有页面、练习和作答都会一起删除，无法恢复。',
    action: '删除',
  })
  if (isSure) await workbench.deleteWiki()
}
