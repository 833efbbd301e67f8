// The side panel's list of the passages that were translated in a document.
import { Button } from '@mantine/core'
import { useVirtualizer } from '@tanstack/react-virtual'
import { isEqual } from 'es-toolkit'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { isRecord } from '../../../base/values'
import { describeError } from '../../common/errors/describe-error'
import { customEvents, useBusEvent } from '../../common/events'
import { hostChannel } from '../../common/host'
import { useText } from '../../common/texts'
import type { LibraryFileRecord, OpenRecord } from '../../common/types'
import { toast, VirtualRows } from '../../kit'
import css from './history.module.css'
import { changeHistory, readHistory } from './history-file'
import { HistoryRow } from './history-row'

const ESTIMATED_ROW_PX = 140

export function TranslateHistory({ file }: { file: LibraryFileRecord }) {
  const { fileId } = file
  const t = useText()
  // Undefined until a list has arrived, which keeps "not loaded" apart from an empty history.
  const [entries, setEntries] = useState<OpenRecord[]>()
  // The reason is wrapped in an object so that even an undefined reason counts as a failure.
  const [failure, setFailure] = useState<{ reason: unknown }>()
  // Handles its own failure, so callers needn't catch. An earlier failure isn't cleared, but a
  // loaded list takes precedence over it when rendering.
  const load = () => readHistory(file).then(setEntries, (reason) => setFailure({ reason }))
  const loadFirst = useEffectEvent(load)
  useEffect(() => void loadFirst(), [])
  // An update replaces the whole list, so those for other documents or without an array are
  // ignored.
  useBusEvent(customEvents.updateTranslateHistory, (update) => {
    if (isRecord(update) && update.fileId === fileId && Array.isArray(update.history))
      setEntries(update.history)
  })

  async function remove(entry: OpenRecord) {
    // The row disappears before the file is written. Here the entry is found by identity, since it
    // comes from this very list.
    setEntries((shown) => shown?.filter((one) => one !== entry))
    try {
      const history = await changeHistory(file, (stored) => {
        // The stored list is read anew and holds other objects, hence the comparison by content.
        // Only the first match goes: deleting `a` from `[a, b, a]` leaves `[b, a]`. Without a
        // match the position is -1 and nothing is removed.
        const position = stored.findIndex((one) => isEqual(one, entry))
        return stored.filter((_, index) => index !== position)
      })
      hostChannel.send('update-translate-history', { history, fileId })
    } catch (error) {
      toast.error(t('sivu243', '保存失败'), error)
      // Brings back the row that was hidden before the save failed.
      await load()
    }
  }

  if (entries?.length) return <Rows entries={entries} fileId={fileId} onDelete={remove} />
  if (entries)
    return (
      <div className={css.empty}>
        <b>{t('sivu83', '暂无翻译历史')}</b>
        {t('sivu2696', '选中一段文字并点击“翻译”，译文会保存在这里。')}
      </div>
    )
  // Neither a list nor a failure means that the first read is still running.
  if (!failure) return null
  return (
    <div className={css.empty} role="alert">
      <b>{t('sivu2697', '无法读取翻译历史')}</b>
      {describeError(failure.reason)}
      <Button size="xs" onClick={load}>
        {t('sivu331', '重试')}
      </Button>
    </div>
  )
}

function Rows({
  entries,
  fileId,
  onDelete,
}: {
  entries: OpenRecord[]
  fileId: string
  onDelete(entry: OpenRecord): void
}) {
  const scroller = useRef<HTMLDivElement>(null)
  // Only the rows in view and four beyond each edge are rendered, so a long history stays cheap.
  const rows = useVirtualizer({
    count: entries.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => ESTIMATED_ROW_PX,
    overscan: 4,
  })
  return (
    <div ref={scroller} className={css.scroller}>
      <VirtualRows rows={rows}>
        {(index) => {
          const entry = entries[index] as OpenRecord
          return <HistoryRow entry={entry} fileId={fileId} onDelete={() => onDelete(entry)} />
        }}
      </VirtualRows>
    </div>
  )
}
