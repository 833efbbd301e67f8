/*
 * Splits an answer into ordinary text and outlines, and draws each outline as a map in its place
 * between the texts. When full screen is requested, a dialog shows all the parts a second time.
 * That second set gets no callback, so it cannot ask for full screen again.
 */
import { memo, useMemo, useState } from 'react'
import { useText } from '../../common/texts'
import { Dialog } from '../../kit'
import { Answer } from '../messages/answer'
import css from './mind-map.module.css'
import { MindMapCanvas } from './mind-map-canvas'
import { partitionMindMapMarkdown } from './outline'

/** An answer with its mind maps as drawings. */
export const MessageMindMap = memo(function MessageMindMap({ markdown }: { markdown: string }) {
  const t = useText()
  const [isFullscreen, setFullscreen] = useState(false)
  const closeLabel = t('sivu363', '关闭思维导图')
  return (
    <>
      <Parts markdown={markdown} onOpenFullscreen={() => setFullscreen(true)} />
      <Dialog
        title={t('sivu362', '思维导图全屏查看')}
        width="80vw"
        height="80vh"
        opened={isFullscreen}
        onClose={() => setFullscreen(false)}
        closeButtonProps={{ 'aria-label': closeLabel, title: closeLabel }}
      >
        <div className={css.fullscreen}>
          <Parts markdown={markdown} />
        </div>
      </Dialog>
    </>
  )
})

function Parts({ markdown, onOpenFullscreen }: { markdown: string; onOpenFullscreen?(): void }) {
  const parts = useMemo(() => partitionMindMapMarkdown(markdown), [markdown])
  // Holds the same objects as `parts`, so the comparisons by identity below also tell apart two
  // maps with equal text. For text, map, text, map the ordinals are 1 and 2, and a single map gets
  // none.
  const maps = parts.filter(({ kind }) => kind === 'mindmap')
  return parts.map((part, index) => {
    // The position is part of the key, so a part keeps its component when only its text changes.
    const key = `${part.kind}-${index}`
    if (part.kind === 'markdown') return <Answer key={key} text={part.body} />
    // Only the first map can open the dialog, which shows the whole answer and not just that map.
    return (
      <MindMapCanvas
        key={key}
        outline={part.body}
        ordinal={maps.length > 1 ? maps.indexOf(part) + 1 : undefined}
        onOpenFullscreen={part === maps[0] ? onOpenFullscreen : undefined}
      />
    )
  })
}
