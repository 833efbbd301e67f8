/*
 * Edits a local draft of the name and the learner's profile, which reaches the workbench only
 * through the button: it saves to an existing wiki or creates one. The draft is filled once, on
 * mounting, and does not follow later changes. The panel therefore uses the wiki's id as this
 * section's key, so that another wiki mounts it afresh.
 */
import { Button, Textarea, TextInput } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { subjectLabels } from '../../record'
import { Fold } from '../../views/blocks/fold'
import type { ProfileDraft, Workbench } from '../workbench'
import css from './work-panel.module.css'

/** The form for the wiki's name and its learner. Each wiki has a form of its own. */
export const ProfileSection = observer(function ProfileSection({ workbench }: { workbench: Workbench }) {
  const { wikiId, subjectId } = workbench
  // Folding hides inputs but leaves the draft alone, so hidden fields are saved as well.
  const [isOpen, setOpen] = useState(false)
  const [draft, setDraft] = useState<ProfileDraft>(() => {
    // Missing values become empty strings, since React would treat an input with an undefined
    // value as uncontrolled.
    const { gradeLevel = '', examSystem = '', goals = '' } = workbench.wiki?.learnerProfile ?? {}
    return { name: workbench.name, gradeLevel, examSystem, goals }
  })
  const field = (name: keyof ProfileDraft, placeholder: string) => ({
    'aria-label': placeholder,
    placeholder,
    value: draft[name],
    // Updating from the previous draft keeps both changes if two arrive before the next render.
    onChange: ({ currentTarget: { value } }: { currentTarget: { value: string } }) =>
      setDraft((before) => ({ ...before, [name]: value })),
  })
  return (
    <section>
      <h2>
        知识库设置 <small>{subjectLabels[subjectId]}</small>
      </h2>
      <TextInput {...field('name', '知识库名称')} />
      <div className={css.row}>
        <Fold
          label="高级设置"
          hint="年级、体系、长期目标"
          isOpen={isOpen}
          onToggle={() => setOpen(!isOpen)}
        />
        {wikiId ? (
          <Button size="xs" onClick={() => workbench.saveProfile(draft)}>
            保存档案
          </Button>
        ) : (
          <Button size="xs" onClick={() => workbench.createWiki(draft)}>
            创建学习知识库
          </Button>
        )}
      </div>
      {isOpen && (
        <>
          <div className={css.halves}>
            <TextInput {...field('gradeLevel', '年级')} />
            <TextInput {...field('examSystem', '教材/考试体系')} />
          </div>
          <Textarea rows={3} {...field('goals', '长期目标，例如：期末前补齐阅读理解和应用题。')} />
        </>
      )}
    </section>
  )
})
