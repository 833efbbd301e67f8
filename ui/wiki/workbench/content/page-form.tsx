import { Textarea, TextInput } from '@mantine/core'
import { useState } from 'react'
import type { PageDraft, WikiPageRecord } from '../../record'
import type { Workbench } from '../workbench'
import css from './content.module.css'

/** The form's buttons are in the bar above and refer to it by this id. */
export const PAGE_FORM_ID = 'wiki-page-form'

/** The form in which the learner edits a page's text. */
export function PageForm({ workbench, page }: { workbench: Workbench; page: WikiPageRecord }) {
  const [draft, setDraft] = useState(() => workbench.draftOf(page))
  const field = (name: keyof PageDraft, label: string) => ({
    'aria-label': label,
    placeholder: label,
    value: draft[name],
    onChange: ({ currentTarget: { value } }: { currentTarget: { value: string } }) => {
      const changed = { ...draft, [name]: value }
      setDraft(changed)
      workbench.keepDraft(page, changed)
    },
  })
  return (
    <form
      id={PAGE_FORM_ID}
      className={css.form}
      onSubmit={(event) => {
        event.preventDefault()
        void workbench.savePage(page, draft)
      }}
    >
      <TextInput {...field('title', '页面标题')} />
      <Textarea rows={3} {...field('summary', '页面摘要')} />
      <Textarea rows={22} {...field('content', 'Markdown 正文')} />
    </form>
  )
}
