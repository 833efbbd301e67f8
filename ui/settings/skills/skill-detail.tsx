/*
 * Shows one skill in full: its description, when to use it, and its instructions rendered as
 * markdown. Missing texts are replaced by a notice, and only the user's own skills get a delete
 * button. The component keeps no state; going back and deleting are left to the parent.
 */
import { Button, Divider, Title } from '@mantine/core'
import { Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import type { AgentSkill } from '../../../bridge/skills'
import { useText } from '../../common/texts'
import { FormHead, focusInnerView, type InnerViewProps, OutsidePicture, useInnerPath } from '../../kit'
import { MarkdownRenderer } from '../../markdown'
import { extractSkillAnswer } from './skill-texts'
import css from './skills.module.css'

interface SkillDetailProps extends Pick<InnerViewProps, 'onPathChange'> {
  skill: AgentSkill
  onBack(): void
  onDelete(): void
}

export function SkillDetail({ skill, onBack, onDelete, onPathChange }: SkillDetailProps) {
  const t = useText()
  const { name, description, content, source } = skill
  useInnerPath(name, onBack, onPathChange)
  // Shown when the instructions have no suitable line of prose, for example when they consist of
  // headings and code blocks.
  const generalUse = t('sivu1163', '当你需要这个领域的专用流程、模板或操作规范时，就可以直接调用它。')
  // A tabIndex of -1 lets code focus the section without making it a stop for the Tab key.
  return (
    <section ref={focusInnerView} className={css.detail} aria-label={name} tabIndex={-1} data-view>
      <FormHead title={name} />
      <Section title={t('sivu1164', '技能说明')}>{description || t('sivu1165', '暂无描述')}</Section>
      <Section title={t('sivu1166', '使用场景')}>{extractSkillAnswer(content, generalUse)}</Section>
      <Divider my="md" />
      <Section title={t('sivu1167', '具体内容')}>
        {content ? (
          <MarkdownRenderer
            className={css.instructions}
            source={content}
            components={components}
            sanitize
            codeBlockActions
          />
        ) : (
          t('sivu1168', '暂无技能说明。')
        )}
      </Section>
      {source === 'user' && (
        <>
          <Divider my="md" />
          <Button variant="filled" color="red" leftSection={<Trash2 size={16} />} onClick={onDelete}>
            {t('sivu18', '删除')}
          </Button>
        </>
      )}
    </section>
  )
}

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <div className={css.section}>
    <Title order={3}>{title}</Title>
    {children}
  </div>
)

/**
 * Defined outside the component so that the renderer gets the same object each time. Images in the
 * instructions are drawn by OutsidePicture instead of a plain img element.
 */
const components = { img: OutsidePicture }
