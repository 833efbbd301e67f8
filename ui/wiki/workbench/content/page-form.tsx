import { Textarea, TextInput } from '@mantine/core'
import { useState } from 'react'
import type { WikiPageRecord } from '../../record'
import type { Workbench } from '../workbench'
import css from './content.module.css'

/** The buttons that save it stand in the bar above. */
export const PAGE_FORM_ID = 'wiki-page-form'

/** The page's text, to be written anew by the learner. */
export function PageForm({ workbench, page }: { workbench: Workbench; page: WikiPageRecord }) {
  const [title, setTitle] = useState(page.title)
  const [summary, setSummary] = useState(page.summary ?? '')
  const [content, setContent] = useState(page.content)
  return (
    <form
      id={PAGE_FORM_ID}
      className={css.form}
      onSubmit={(event) => {
        event.preventDefault()
        void workbench.savePage(page, { title, summary, content })
      }}
    >
      <TextInput
        aria-label="页面标题"
        placeholder="页面标题"
        value={title}
        onChange={(event) => setTitle(event.currentTarget.value)}
      />
      <Textarea
        aria-label="页面摘要"
        placeholder="页面摘要"
        rows={3}
        value={summary}
        onChange={(event) => setSummary(event.currentTarget.value)}
      />
      <Textarea
        aria-label="Markdown 正文"
        placeholder="Markdown 正文"
        rows={22}
        value={content}
        onChange={(event) => setContent(event.currentTarget.value)}
      />
    </form>
  )
}
