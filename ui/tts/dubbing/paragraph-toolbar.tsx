/*
 * Assigns a speaker to the selected paragraphs in bulk, or hands them back to automatic
 * assignment. It keeps no state: the checkbox and buttons follow the selection in the dubbing and
 * call its methods, and the observer then renders the new counts.
 */
import { Button, Checkbox } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useText } from '../../common/texts'
import { getSpeakerLabel, type SpeakerKey } from '../speakers'
import type { Dubbing } from './dubbing'
import css from './paragraph-toolbar.module.css'

interface ParagraphToolbarProps {
  dubbing: Dubbing
  speakerKeys: readonly SpeakerKey[]
}

/** Changes the speaker of all selected paragraphs. */
export const ParagraphToolbar = observer(function ParagraphToolbar({
  dubbing,
  speakerKeys,
}: ParagraphToolbarProps) {
  const t = useText()
  const count = dubbing.selected.size
  // With three paragraphs, two selected give the mixed state and three give a tick. Comparing
  // sizes is enough while the selection holds no ids of removed paragraphs. ParagraphList shows
  // the toolbar just when there are paragraphs, so 0 of 0 doesn't arise there.
  const isAll = count === dubbing.paragraphs.length
  return (
    <div className={css.toolbar}>
      <Checkbox
        aria-label={t('sivu1562', '全选段落')}
        checked={isAll}
        indeterminate={count > 0 && !isAll}
        onChange={(event) => dubbing.selectAll(event.currentTarget.checked)}
      />
      <span>
        {count ? t('sivu1563', '已选 {{count}} 段', { count }) : t('sivu1564', '选择段落后可批量切换配音')}
      </span>
      {speakerKeys.map((key) => (
        <Button key={key} size="xs" disabled={!count} onClick={() => dubbing.assignSelected(key)}>
          {t('sivu1566', '设为{{speaker}}', { speaker: getSpeakerLabel(key) })}
        </Button>
      ))}
      <Button size="xs" disabled={!count} onClick={() => dubbing.assignSelected()}>
        {t('sivu1567', '恢复自动')}
      </Button>
    </div>
  )
})
