/*
 * Draws one skill as a card whose main part is a button that opens the details. The delete button,
 * present only for the user's own skills, is a sibling of that button and not inside it, so a
 * click on it does not open the skill as well.
 */
import { UnstyledButton } from '@mantine/core'
import { Sparkles, Trash2 } from 'lucide-react'
import { type Ref, useState } from 'react'
import type { AgentSkill } from '../../../bridge/skills'
import { getLocalFileUrl } from '../../common/addresses'
import { useText } from '../../common/texts'
import { IconButton, titleWhenCut } from '../../kit'
import css from './skills.module.css'

interface SkillRowProps {
  /**
   * Leads to the opening button, so that the list can focus this row.
   */
  ref?: Ref<HTMLButtonElement>
  skill: AgentSkill
  onOpen(): void
  onDelete(): void
}

export function SkillRow({ ref, skill, onOpen, onDelete }: SkillRowProps) {
  const t = useText()
  return (
    <article className={css.row} aria-label={skill.name}>
      <UnstyledButton ref={ref} className={css.opener} onClick={onOpen}>
        <SkillPreview skill={skill} />
        <span className={css.texts}>
          <b {...titleWhenCut}>{skill.name}</b>
          <span {...titleWhenCut}>{skill.description || t('sivu1165', '暂无描述')}</span>
        </span>
      </UnstyledButton>
      {skill.source === 'user' && (
        <IconButton size="sm" label={t('sivu18', '删除')} onClick={onDelete}>
          <Trash2 size={16} color="var(--danger)" />
        </IconButton>
      )}
    </article>
  )
}

function SkillPreview({ skill: { previewImagePath } }: { skill: AgentSkill }) {
  const [hasFailed, setFailed] = useState(false)
  // A skill without a picture and one whose picture could not be loaded get the same icon.
  if (!previewImagePath || hasFailed) {
    return (
      <span className={css.preview}>
        <Sparkles size={20} />
      </span>
    )
  }
  const source = getLocalFileUrl(previewImagePath)
  // The alt text is empty because the skill's name stands right beside the picture.
  return <img className={css.preview} src={source} alt="" draggable={false} onError={() => setFailed(true)} />
}
