/*
 * Turns the workbench's pages and requests into a grouped choice and offers the actions for the
 * given page. Editing changes the bar: the choice is locked, and the edit button gives way to
 * cancel and save. Save is a submit button tied to the form by id, so the saving itself runs in
 * the form's submit handler, which holds the draft. The other actions call the workbench directly,
 * deletion after a question.
 */
import { Button, Select } from '@mantine/core'
import { groupBy } from 'es-toolkit'
import { Pencil, Trash2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useMemo } from 'react'
import { getHistoryTime } from '../../../common/formats'
import { confirm } from '../../../kit'
import type { GenerationRequest, WikiPageRecord } from '../../record'
import type { Workbench } from '../workbench'
import css from './content.module.css'
import { PAGE_FORM_ID } from './page-form'

interface PageBarProps {
  workbench: Workbench
  page: WikiPageRecord
}

/** The bar for choosing a page, with the actions for the shown one. */
export const PageBar = observer(function PageBar({ workbench, page }: PageBarProps) {
  const { isEditing, name, pages, requests } = workbench
  // The three inputs are compared by identity, so the groups are rebuilt when the workbench hands
  // out a new name or list, not on each redraw.
  const choices = useMemo(() => choicesOf(name, pages, requests), [name, pages, requests])
  return (
    <div className={css.bar} role="toolbar" aria-label="页面操作">
      <small aria-hidden>页面</small>
      <Select
        aria-label="页面"
        size="xs"
        className={css.choice}
        searchable
        selectFirstOptionOnChange
        onFocus={(event) => event.currentTarget.select()} // Typing should start a search, not extend the title.
        nothingFoundMessage="没有这样的页面。"
        allowDeselect={false}
        disabled={isEditing}
        data={choices}
        value={page.pageId}
        onChange={(pageId) => pageId && workbench.showPage(pageId)}
      />
      <small className={css.state}>{isEditing ? '正在编辑当前页面。' : '右侧只保留内容区。'}</small>
      {isEditing ? (
        <>
          <Button size="xs" onClick={() => workbench.cancelEditing(page)}>
            取消
          </Button>
          <Button size="xs" type="submit" form={PAGE_FORM_ID} loading={workbench.isSaving}>
            保存
          </Button>
        </>
      ) : (
        <Button
          variant="subtle"
          size="compact-sm"
          leftSection={<Pencil size={16} />}
          onClick={() => workbench.editPage()}
        >
          编辑页面
        </Button>
      )}
      <Button
        variant="subtle"
        size="compact-sm"
        leftSection={<Trash2 size={16} />}
        onClick={() => askAndDelete(workbench, page)}
      >
        删除页面
      </Button>
    </div>
  )
})

/** Groups the pages by generation request. Pages without a request belong to the wiki as a whole. */
function choicesOf(name: string, pages: readonly WikiPageRecord[], requests: readonly GenerationRequest[]) {
  // Gives each page its request's creation time without a search through the requests.
  const startOf = new Map(requests.map(({ requestId, createdAt }) => [requestId, createdAt]))
  // The key of a group is also its visible heading. A page with the group title `Algebra` lands
  // under `Algebra · ` and the time, or under plain `Algebra` if its request is not found. Groups
  // whose title and formatted time are both equal therefore become one.
  const groups = groupBy(pages, ({ pageGroupId = '', pageGroupTitle }) => {
    const start = startOf.get(pageGroupId)
    return pageGroupTitle
      ? [pageGroupTitle, start && getHistoryTime(start)].filter(Boolean).join(' · ')
      : name
  })
  // Groups keep the order in which their first pages occur, except that a heading which is a plain
  // whole number, such as 2024, comes first, as object keys do.
  return Object.entries(groups).map(([group, grouped]) => ({
    group,
    items: grouped.map(({ pageId, title }) => ({ value: pageId, label: title })),
  }))
}

/**
 * The page is fixed at the click, so the one named in the question is the one deleted, even if
 * another is shown by the time of the answer.
 */
async function askAndDelete(workbench: Workbench, page: WikiPageRecord) {
  const isSure = await confirm({
    title: `删除“${page.title}”？`,
    text: '页面删除后无法恢复。',
    action: '删除',
  })
  if (isSure) await workbench.deletePage(page)
}
