/*
 * Collects what the next generation should do: the workflow, a goal in free text and the kinds of
 * output. These are read from the workbench and written back to it, so the main button in the
 * footer needs nothing from this section.
 */
import { Button, Checkbox, Textarea } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { getLearningWorkflowTargetLabel, learningCapabilityDefinitions } from '../../record'
import { Fold } from '../../views/blocks/fold'
import type { Workbench } from '../workbench'
import css from './work-panel.module.css'
import { LearningWorkflowSelector } from './workflow-selector'

export const WorkflowSection = observer(function WorkflowSection({ workbench }: { workbench: Workbench }) {
  // Closing the fold does not reset the targets. Their labels stay visible under 当前会生成.
  const [areTargetsOpen, setTargetsOpen] = useState(false)
  const { workflow, targetIds } = workbench
  // The boxes offer all defined capabilities, not just those the workflow recommends. Text and
  // boxes both read `targetIds`, so a box changes its mark only once toggleTarget has changed that
  // list.
  return (
    <section>
      <h2>选择工作流</h2>
      <LearningWorkflowSelector workflowId={workflow.id} onChoose={workbench.chooseWorkflow} />
      <div className={css.note}>
        <small>当前策略</small>
        <b>{workflow.label}</b>
        <p>{workflow.description}</p>
      </div>
      <Textarea
        aria-label="补充目标"
        rows={5}
        placeholder="补充这次的具体目标，例如：根据这学期的英语教材整理每个小节的复习知识点，并生成配套练习。"
        value={workbench.prompt}
        onChange={(event) => workbench.setPrompt(event.currentTarget.value)}
      />
      <div className={css.note}>
        <small>当前会生成</small>
        <b>{targetIds.map(getLearningWorkflowTargetLabel).join(' · ')}</b>
      </div>
      <Fold
        label="高级选项"
        hint="输出类型"
        isOpen={areTargetsOpen}
        onToggle={() => setTargetsOpen(!areTargetsOpen)}
      />
      {areTargetsOpen && (
        <div className={css.targets}>
          <div className={css.row}>
            <b>输出类型</b>
            <Button size="xs" onClick={workbench.useRecommendedTargets}>
              使用推荐
            </Button>
          </div>
          {learningCapabilityDefinitions.map(({ id, label, description }) => (
            <Checkbox
              key={id}
              label={label}
              description={description}
              checked={targetIds.includes(id)}
              onChange={() => workbench.toggleTarget(id)}
            />
          ))}
        </div>
      )}
    </section>
  )
})
