/*
 * Fills the content area with the empty state, the form or the shown page, depending on the
 * workbench's `page` and `isEditing`. For a shown page, it also connects the views to the stores:
 * it gives them the wiki's records, access to typed answers and the means to submit them. The
 * views below thus get plain props and need not know the workbench.
 */
import { observer } from 'mobx-react-lite'
import { useMemo } from 'react'
import { formatTimestamp } from '../../../common/formats'
import { useStores } from '../../../common/inject'
import type { WikiPageRecord } from '../../record'
import { getWikiPageKindLabel } from '../../views/codes'
import { WikiPageRenderer } from '../../views/wiki-page-renderer'
import type { Workbench } from '../workbench'
import css from './content.module.css'
import { LearningWorkbenchEmpty } from './learning-workbench-empty'
import { PageBar } from './page-bar'
import { PageForm } from './page-form'

export const ContentPanel = observer(function ContentPanel({ workbench }: { workbench: Workbench }) {
  const { page, isEditing } = workbench
  if (!page) {
    return (
      <div className={css.panel} data-draws-near>
        <LearningWorkbenchEmpty wiki={workbench.wiki} />
      </div>
    )
  }
  return (
    <div className={css.panel}>
      <PageBar workbench={workbench} page={page} />
      {/* The key makes another page start at its top. */}
      <div key={page.pageId} className={css.page} data-draws-near>
        {isEditing ? (
          <PageForm workbench={workbench} page={page} />
        ) : (
          <ShownPage workbench={workbench} page={page} />
        )}
      </div>
    </div>
  )
})

interface ShownPageProps {
  workbench: Workbench
  page: WikiPageRecord
}

const ShownPage = observer(function ShownPage({ workbench, page }: ShownPageProps) {
  const { wikiStore } = useStores()
  const { wikiId, knowledgeNodes, evidenceItems, practiceItems, sources } = workbench
  // The memo keeps `answers` the same object between renders, without which the memoised page and
  // its questions would render again each time. `textOf` is handed over as a bare function, so it
  // must not need its store as `this`.
  const answers = useMemo(
    () => ({
      textOf: wikiStore.answers.textOf,
      // Adds the wiki's id, so a field needs to know only its question. That is why `wikiId` is a
      // dependency.
      type: (practiceId: string, text: string) => wikiStore.answers.type(wikiId, practiceId, text),
    }),
    [wikiStore, wikiId],
  )
  // Without a model there is no submit callback, which disables the buttons. They show as loading
  // only during a review job of this wiki, not during other jobs.
  return (
    <WikiPageRenderer
      page={page}
      knowledgeNodes={knowledgeNodes}
      evidenceItems={evidenceItems}
      practiceItems={practiceItems}
      sources={sources}
      answers={answers}
      meta={`${getWikiPageKindLabel(page)} · ${formatTimestamp(page.lastCompiledAt ?? page.updatedAt, true)}`}
      onPracticeSubmit={workbench.modelId ? workbench.reviewAnswers : undefined}
      practiceSubmitPending={wikiStore.jobOf(wikiId)?.kind === 'review'}
    />
  )
})
