/*
 * Shows one paragraph of the dubbing text as a card with a checkbox, buttons for the speakers and
 * a text field. The card keeps no state of its own: each action calls a method of `Dubbing`, and
 * the result comes back through the props. It is not a MobX observer, so a value read from
 * `dubbing` while rendering would not update it. Changes replace only the paragraph objects
 * concerned, which lets the other cards skip rendering.
 */
import { Button, Checkbox } from '@mantine/core'
import { ListPlus } from 'lucide-react'
import { memo, useLayoutEffect, useRef } from 'react'
import { useText } from '../../common/texts'
import { IconButton } from '../../kit'
import { getSpeakerLabel, type SpeakerKey } from '../speakers'
import type { Dubbing } from './dubbing'
import css from './paragraph-card.module.css'
import type { TTSParagraph } from './paragraphs'

interface ParagraphCardProps {
  dubbing: Dubbing
  paragraph: TTSParagraph
  position: number
  /**
   * Differs from `paragraph.speakerKey`, which is set only after an explicit assignment and
   * decides whether the button for returning to automatic assignment appears.
   */
  speakerKeys: readonly SpeakerKey[]
  /** The speaker who reads the paragraph. */
  speakerKey: SpeakerKey
  isSelected: boolean
  isCurrent: boolean
  takesFocus: boolean
}

/** Memoised, since a book has many paragraphs and a key press changes only one. */
export const ParagraphCard = memo(function ParagraphCard(props: ParagraphCardProps) {
  const { dubbing, paragraph, position, speakerKeys, speakerKey, isSelected, isCurrent, takesFocus } = props
  const t = useText()
  const { id, text } = paragraph
  const index = position + 1
  const field = useRef<HTMLTextAreaElement>(null)
  // Focuses the field of a newly inserted paragraph before the browser paints, without letting the
  // focus scroll the page.
  useLayoutEffect(() => {
    if (takesFocus) field.current?.focus({ preventScroll: true })
  }, [takesFocus])

  return (
    <article
      className={css.card}
      data-selected={isSelected || undefined}
      onPointerDown={({ target }) => {
        // Buttons and the checkbox act on their own, so pressing them does not make the paragraph
        // current here. `closest` also covers an icon inside a button.
        if (!(target as Element).closest('button, input')) dubbing.makeCurrent(id)
      }}
    >
      <Checkbox
        aria-label={t('sivu1568', '选择第 {{index}} 段', { index })}
        checked={isSelected}
        onChange={(event) => dubbing.select(id, event.currentTarget.checked)}
      />
      <header>
        <b className={isCurrent ? 'sivu-marked' : undefined}>
          {t('sivu376', '段落')} {index}
        </b>
        <small>
          {text.length} {t('sivu551', '字符')}
        </small>
        {paragraph.speakerKey && (
          <Button variant="subtle" size="xs" onClick={() => dubbing.assign(id)}>
            {t('sivu1567', '恢复自动')}
          </Button>
        )}
        <IconButton
          size="sm"
          label={t('sivu1571', '在下方插入片段')}
          onClick={() => dubbing.insertParagraphBelow(id)}
        >
          <ListPlus size={14} />
        </IconButton>
        <span className={css.rule} />
        {speakerKeys.map((key) => (
          <Button
            key={key}
            variant="subtle"
            size="xs"
            aria-pressed={key === speakerKey}
            onClick={() => dubbing.assign(id, key)}
          >
            {getSpeakerLabel(key)}
          </Button>
        ))}
      </header>
      <textarea
        ref={field}
        aria-label={`${t('sivu376', '段落')} ${index}`}
        placeholder={t('sivu1323', '编辑段落文本...')}
        value={text}
        onFocus={() => dubbing.makeCurrent(id)}
        onChange={(event) => dubbing.edit(id, event.currentTarget.value)}
      />
    </article>
  )
})
