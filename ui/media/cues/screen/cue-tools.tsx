/*
 * Connects icon buttons to the editor and the finder of a session, and adds the control for
 * translation. Undo, redo and reset are each disabled by a flag of the editor, and the observer
 * draws the buttons again when a flag changes.
 */
import { Redo2, RotateCcw, Search, Undo2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useText } from '../../../common/texts'
import { IconButton, ToolRule } from '../../../kit'
import type { MediaSubtitleSession } from '../../session/media-subtitle-session'
import { CueTranslateControl } from '../../translating/cue-translate-control'
import { useCueEditor } from '../editor/use-cue-editor'

/** The buttons that act on all cues. */
export const CueTools = observer(({ session }: { session: MediaSubtitleSession }) => {
  const t = useText()
  // The cue list gets its finder from the same hook and session. Both have to receive the same
  // one, or the search button wouldn't open the bar there.
  const { editor, finder } = useCueEditor(session)
  return (
    <>
      <IconButton label={t('sivu425', '撤销')} disabled={!editor.canUndo} onClick={editor.undo}>
        <Undo2 size={16} />
      </IconButton>
      <IconButton label={t('sivu426', '重做')} disabled={!editor.canRedo} onClick={editor.redo}>
        <Redo2 size={16} />
      </IconButton>
      <IconButton label={t('sivu610', '重置')} disabled={!editor.canReset} onClick={editor.reset}>
        <RotateCcw size={16} />
      </IconButton>
      <IconButton label={t('sivu611', '搜索替换')} aria-pressed={finder.isOpen} onClick={finder.toggle}>
        <Search size={16} />
      </IconButton>
      <ToolRule />
      <CueTranslateControl session={session} from="subtitles" />
    </>
  )
})
