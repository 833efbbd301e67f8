import { observer } from 'mobx-react-lite'
import type { Workbench } from '../workbench'
import { GenerationFooter } from './generation-footer'
import { ProfileSection } from './profile-section'
import { SourcesSection } from './sources-section'
import css from './work-panel.module.css'
import { WorkflowSection } from './workflow-section'

/** The settings for new pages. They scroll, while the model and the main button stay at the bottom. */
export const WorkPanel = observer(function WorkPanel({ workbench }: { workbench: Workbench }) {
  return (
    <aside className={css.panel}>
      <div className={css.steps}>
        <ProfileSection key={workbench.wikiId} workbench={workbench} />
        <SourcesSection workbench={workbench} />
        <WorkflowSection workbench={workbench} />
      </div>
      <GenerationFooter workbench={workbench} />
    </aside>
  )
})
