/*
 * Offers the defined workflows as radio cards. It keeps no choice of its own: a click goes out
 * through onChoose, and the mark moves when the parent passes the new id back.
 */
import { Radio } from '@mantine/core'
import {
  getLearningWorkflowTargetLabel,
  type LearningWorkflowId,
  learningWorkflowDefinitions,
} from '../../record'
import { workflowIcons } from '../../views/codes'
import css from './work-panel.module.css'

interface LearningWorkflowSelectorProps {
  workflowId: LearningWorkflowId
  onChoose(workflowId: LearningWorkflowId): void
}

/**
 * The group reports plain strings. The cast holds because the cards' values are ids from
 * learningWorkflowDefinitions.
 */
export const LearningWorkflowSelector = ({ workflowId, onChoose }: LearningWorkflowSelectorProps) => (
  <Radio.Group
    aria-label="选择工作流"
    value={workflowId}
    onChange={(id) => onChoose(id as LearningWorkflowId)}
  >
    <div className={css.workflows}>
      {learningWorkflowDefinitions.map(
        ({ id, label, sourceStrategy, summary, recommendedTargets, suitableFor }) => {
          // The capital letter makes JSX treat this as a component, not an HTML tag. Each workflow
          // needs an icon, as React cannot render undefined.
          const Icon = workflowIcons[id]
          return (
            <Radio.Card key={id} value={id} aria-label={label} className={css.workflow}>
              <Icon size={16} />
              <b>{label}</b>
              <small>{sourceStrategy}</small>
              <div>
                {summary}
                <small>{recommendedTargets.map(getLearningWorkflowTargetLabel).join(' · ')}</small>
                <small>适合：{suitableFor.join(' / ')}</small>
              </div>
            </Radio.Card>
          )
        },
      )}
    </div>
  </Radio.Group>
)
