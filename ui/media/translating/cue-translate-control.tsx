/*
 * Connects the general translation panel to the subtitles of one session. The panel speaks of
 * reading modes and translation ids; this control turns them into subtitle state and hands changes
 * to the media subtitle store. Starting a translation runs through translateCues, and the
 * session's job then swaps the button for the cancel control. Failures of the store calls end in a
 * toast.
 */
import { Languages } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { SubtitleMode } from '../../../base/subtitles/types'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { toast } from '../../kit'
import { PanelButton, type ReadingMode, TranslatePanel, type TranslateStartParams } from '../../translation'
import type { MediaSubtitleSession } from '../session/media-subtitle-session'
import { translateCues } from '../session/translate-cues'
import { CancelTranslation } from './cancel-translation'

/**
 * The panel and the subtitles name the same three views differently: 'translated' there is
 * 'translation' here. The two tables must stay inverse to each other, or the panel would show
 * another view than the one it has just set.
 */
const subtitleModes: Record<ReadingMode, SubtitleMode> = {
  original: 'original',
  translated: 'translation',
  bilingual: 'bilingual',
}
const readingModes: Record<SubtitleMode, ReadingMode> = {
  original: 'original',
  translation: 'translated',
  bilingual: 'bilingual',
}

interface CueTranslateControlProps {
  session: MediaSubtitleSession
  /** A transcript can also be replaced by its translation, subtitles can't. */
  from: 'transcript' | 'subtitles'
}

/**
 * Translates all cues and lists their translations. While a translation runs, whichever view started it, the control
 * cancels it.
 */
export const CueTranslateControl = observer(({ session, from }: CueTranslateControlProps) => {
  const t = useText()
  const stores = useStores()
  const { file, job, translates, subtitleState } = session
  if (job?.kind === 'translation') return <CancelTranslation job={job} />

  const reportFailure = (error: unknown) => toast.error(error)
  const translate = async (params: TranslateStartParams) => {
    // Only the result 'done' brings the success notice. Any other result shows nothing here.
    if ((await translateCues(stores, session, params)) === 'done') toast.success(t('sivu595', '翻译成功'))
  }
  // Takes only the fields that change. The catch turns a failed save into a toast, so callers
  // needn't wait for the promise.
  const changeState = (changes: Partial<typeof subtitleState>) =>
    stores.mediaSubtitleStore.persistSubtitleState(file, changes).catch(reportFailure)
  return (
    <PanelButton
      withLabel
      label={t('sivu321', '翻译')}
      icon={Languages}
      disabled={!session.isEditable || !session.transcript.length}
    >
      {(close) => (
        <TranslatePanel
          from={from}
          curFile={file}
          translateContents={translates}
          translateParams={{
            translateId: subtitleState.translateId ?? undefined,
            viewMode: readingModes[subtitleState.subtitleMode],
          }}
          startTranslate={(params) => {
            // Closes the panel first, since the translation goes on without it.
            close()
            translate(params)
          }}
          switchView={(mode, { translateId = null }) =>
            changeState({ showSubtitle: true, subtitleMode: subtitleModes[mode], translateId })
          }
          deleteTranslateContents={({ deletedKeys, translateId }) => {
            close()
            // Builds a new map from the translations present at the time of the click. With a, b
            // and c stored and b deleted, a and c remain in their order.
            const others = [...session.translates].filter(([id]) => !deletedKeys.includes(id))
            stores.mediaSubtitleStore.changeLists(file, { translates: new Map(others) }).catch(reportFailure)
            // If the panel's translation is the chosen one, the view returns to the original, so
            // the saved state doesn't keep the id of a deleted translation. Otherwise the view
            // stays as it is.
            if (translateId === session.subtitleState.translateId)
              changeState({ subtitleMode: 'original', translateId: null })
          }}
        />
      )}
    </PanelButton>
  )
})
