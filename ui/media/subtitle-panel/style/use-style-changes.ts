/*
 * Turns edits of a recording's subtitle styles into writes to the store. Each operation builds a
 * complete main style and a complete translation style from the session's current ones, and the
 * shared store function persists the pair and reports a rejected write. The operations are
 * memoized per store and session, so memoized controls that receive them aren't rendered again for
 * that reason.
 */
import { useMemo } from 'react'
import { DEFAULT_MEDIA_SUBTITLE_STYLE } from '../../../../base/subtitles/style'
import { MEDIA_SUBTITLE_PRESETS } from '../../../../base/subtitles/style-options'
import type { MediaSubtitleStyle } from '../../../../base/subtitles/types'
import { messageOf } from '../../../../base/values'
import { useStores } from '../../../common/inject'
import { storeMessage } from '../../../common/texts'
import { toast } from '../../../kit'
import type { MediaSubtitleSession } from '../../session/media-subtitle-session'

/** The store combines the writes of a moving slider; a failure is shown once for all of them. */
export function useStyleChanges(session: MediaSubtitleSession) {
  const { mediaSubtitleStore } = useStores()
  return useMemo(() => {
    const store = (main: Partial<MediaSubtitleStyle>, translation: Partial<MediaSubtitleStyle>) => {
      mediaSubtitleStore.persistStyles(session.file, main, translation).catch((error) =>
        toast({
          id: 'subtitle-style',
          title: storeMessage('sivu603', '字幕保存失败'),
          description: messageOf(error),
          variant: 'destructive',
        }),
      )
    }
    return {
      changeMain(changes: Partial<MediaSubtitleStyle>) {
        // The styles are read at the time of the call. The memo isn't renewed when they change, so
        // values captured outside would write back old properties and undo earlier edits.
        const { subtitleStyle, translationSubtitleStyle } = session.styles
        store({ ...subtitleStyle, ...changes }, translationSubtitleStyle)
      },
      changeTranslation(changes: Partial<MediaSubtitleStyle>) {
        const { subtitleStyle, translationSubtitleStyle } = session.styles
        store(subtitleStyle, { ...translationSubtitleStyle, ...changes })
      },
      // A preset replaces the whole main style instead of being merged into it, and the
      // translation style stays as it is. An unknown id writes nothing.
      choosePreset(id: string) {
        const preset = MEDIA_SUBTITLE_PRESETS.find((one) => one.id === id)
        if (preset) store(preset.style, session.styles.translationSubtitleStyle)
      },
      // Unlike a preset, this resets the translation style as well.
      restoreDefaults: () => store(DEFAULT_MEDIA_SUBTITLE_STYLE, DEFAULT_MEDIA_SUBTITLE_STYLE),
    }
  }, [mediaSubtitleStore, session])
}
