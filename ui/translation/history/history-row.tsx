/*
 * Shows one stored passage: its date and page, buttons to delete or copy it, the original as plain
 * text and the translation as Markdown. The fields arrive as `unknown`, so texts, date and page
 * are converted first, and an unusable date or page is left out. The row changes no data itself:
 * it reports a deletion to `onDelete` and sends a click on the page through the event bus.
 */
import { UnstyledButton } from '@mantine/core'
import dayjs, { type ConfigType } from 'dayjs'
import { Copy, Languages, type LucideIcon, TextQuote, Trash2 } from 'lucide-react'
import { textOf } from '../../../base/values'
import { customEvents, eventBus } from '../../common/events'
import { useText } from '../../common/texts'
import { copyText, IconButton, OutsidePicture } from '../../kit'
import { MarkdownRenderer } from '../../markdown'
import css from './history.module.css'
import type { TranslateHistoryEntry } from './history-file'

/**
 * Kept outside the component so that the renderer gets the same object on each render.
 */
const components = { img: OutsidePicture }

interface HistoryRowProps {
  entry: TranslateHistoryEntry
  fileId: string
  onDelete(): void
}

export function HistoryRow({ entry, fileId, onDelete }: HistoryRowProps) {
  const t = useText()
  const [origin, target] = [textOf(entry.origin), textOf(entry.target)]
  // `dayjs(undefined)` would mean the current time. With `null` the date is invalid, so an entry
  // without a time shows no date instead of today's.
  const date = dayjs((entry.time ?? null) as ConfigType)
  // A missing label becomes NaN and `null` becomes 0. Both fail the `page > 0` test below, while
  // `'12'` gives page 12.
  const page = Number(entry.pageLabel)
  const showPassage = () =>
    eventBus.emit(customEvents.RendererMessage, {
      type: 'from-translate-window',
      ipcData: { type: 'select-translate-annotation', data: { annotation: entry.annotation, fileId } },
    })
  const copyButton = (label: string, Icon: LucideIcon, text: string) => (
    <IconButton size="sm" label={label} onClick={() => copyText(text)}>
      <Icon size={14} />
    </IconButton>
  )
  return (
    <article className={css.entry}>
      <header className={css.head}>
        {date.isValid() && <time>{date.format('YYYY/MM/DD')}</time>}
        {page > 0 && (
          <UnstyledButton className={css.page} onClick={showPassage}>
            P{page}
          </UnstyledButton>
        )}
        <span className={css.actions}>
          <IconButton size="sm" label={t('sivu18', '删除')} mr="auto" ignoresDoubleClick onClick={onDelete}>
            <Trash2 size={14} />
          </IconButton>
          {copyButton(t('sivu80', '复制全部'), Copy, `${origin}\n${target}`)}
          {copyButton(t('sivu81', '复制原文'), TextQuote, origin)}
          {copyButton(t('sivu82', '复制译文'), Languages, target)}
        </span>
      </header>
      <p className={css.origin} dir="auto">
        {origin}
      </p>
      <div className={css.target} dir="auto" data-explanation={entry.type === 'explain' || undefined}>
        <MarkdownRenderer source={target} components={components} sanitize />
      </div>
    </article>
  )
}
