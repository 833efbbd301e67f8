/*
 * Shows a glossary draft as a switch and, while that is on, a text area with a hint. Both controls
 * write through `draft.edit`, which also schedules the saving. The field holds no copy of the
 * text: `observer` renders it again when the draft changes, so loaded or extracted terms appear
 * without further code.
 */
import { Input, Switch, Textarea } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useId } from 'react'
import { useText } from '../../common/texts'
import css from '../form/form.module.css'
import type { GlossaryDraft } from './glossary-draft'

interface GlossaryFieldProps {
  draft: GlossaryDraft
  /** Whether the chosen source supports a glossary. */
  isSupported: boolean
  /** Shown under the text while the glossary is on. */
  children?: ReactNode
}

export const GlossaryField = observer(({ draft, isSupported, children }: GlossaryFieldProps) => {
  const t = useText()
  // Ties the label to the text area with an ID that stays unique when several fields are on the
  // page.
  const id = useId()
  const hint = isSupported
    ? t('sivu1574', '每行一条，推荐使用“原文 => 译文”格式；支持术语约束的翻译服务会优先使用这些术语。')
    : t(
        'sivu1576',
        '当前翻译服务不支持专业术语约束，请切换到支持自定义提示词或 glossary 的翻译服务后再使用。',
      )
  // An unsupported source disables only the text area. The switch keeps working and the text stays
  // readable, while `toParams` keeps the glossary out of the request.
  return (
    <div>
      <div className={css.labelLine}>
        <Input.Label htmlFor={id}>{t('sivu1572', '专业术语')}</Input.Label>
        <Switch
          label={t('sivu1578', '启用术语')}
          aria-label={t('sivu1577', '启用专业术语')}
          labelPosition="left"
          checked={draft.isEnabled}
          onChange={(event) => draft.edit({ enabled: event.currentTarget.checked })}
        />
      </div>
      {draft.isEnabled && (
        <>
          <Textarea
            id={id}
            rows={4}
            className={css.glossary}
            spellCheck={false}
            disabled={!isSupported}
            placeholder={t(
              'sivu1573',
              '例如：Transformer => Transformer\nFine-tuning => 微调\nAttention mechanism => 注意力机制',
            )}
            description={hint}
            inputWrapperOrder={['input', 'description']}
            value={draft.text}
            onChange={(event) => draft.edit({ glossaryDraft: event.currentTarget.value })}
          />
          {children}
        </>
      )}
    </div>
  )
})
