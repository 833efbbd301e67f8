/*
 * Offers a download and a removal for the selected papers, inside the library's selection bar; the
 * work itself is left to the callbacks.
 */
import { Button } from '@mantine/core'
import { Download, Trash2 } from 'lucide-react'
import { useText } from '../../common/texts'
import { SelectionBar } from '../../library'

interface SelectionActionsProps {
  count: number
  onClear(): void
  /**
   * Receives the clicked button, just as `pickFolder` does for a single paper.
   */
  onDownload(anchor: Element): void
  /**
   * The button's title speaks of removing the star, not of deleting files.
   */
  onDelete(): void
}

export function SelectionActions({ count, onClear, onDownload, onDelete }: SelectionActionsProps) {
  const t = useText()
  return (
    <SelectionBar count={count} onClear={onClear}>
      <Button
        size="compact-sm"
        variant="subtle"
        leftSection={<Download size={14} />}
        onClick={({ currentTarget }) => onDownload(currentTarget)}
      >
        {t('sivu897', '下载')}
      </Button>
      <Button
        size="compact-sm"
        variant="subtle"
        color="red"
        title={t('sivu128', '取消收藏')}
        leftSection={<Trash2 size={14} />}
        onClick={onDelete}
      >
        {t('sivu18', '删除')}
      </Button>
    </SelectionBar>
  )
}
