/*
 * Draws the dialog that exports a recording's subtitles as a file of their own or, for a video
 * file, into a copy of the video. Both buttons first let the cue editor save what is being typed
 * and go no further if that yields false, then hand over to the export functions, which show the
 * outcome in a notice. The chosen mode and format are lost when the dialog closes, while a running
 * video export is kept on the session and outlives it.
 */
import { Button, CloseButton, Dialog } from '@mantine/core'
import { Gem, Zap } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { isVideoMediaFile } from '../../../../base/subtitles/media-files'
import type { SubtitleMode } from '../../../../base/subtitles/types'
import {
  type SubtitleFileFormat,
  subtitleFileFormats,
  type VideoExportMode,
} from '../../../../bridge/media-export'
import { host } from '../../../common/host'
import { type TextPair, useText } from '../../../common/texts'
import { useCueEditor } from '../../cues/editor/use-cue-editor'
import type { MediaSubtitleSession } from '../../session/media-subtitle-session'
import { InlineField, TileGroup } from '../style/fields'
import css from './export.module.css'
import { exportSubtitleFile, exportVideo } from './subtitle-exports'

/**
 * Sets the dialog's size and also enters the formula in placeBesidePanel that keeps it inside the
 * window.
 */
const WIDTH_PX = 436

const modeTexts: Record<SubtitleMode, TextPair> = {
  original: ['sivu465', '原文'],
  translation: ['sivu466', '译文'],
  bilingual: ['sivu467', '双语'],
}

interface ExportDialogProps {
  session: MediaSubtitleSession
  onClose(): void
}

/**
 * The dialog floats beside the panel without an overlay, so that the picture keeps its colours and Cancel stays
 * reachable.
 */
export const ExportDialog = observer(({ session, onClose }: ExportDialogProps) => {
  const t = useText()
  const [mode, setMode] = useState<VideoExportMode>('fast')
  const [format, setFormat] = useState<SubtitleFileFormat>('srt')
  const [isWritingFile, setWritingFile] = useState(false)
  // The function itself is passed, so the panel is measured once, on the first render.
  const [place] = useState(placeBesidePanel)
  const { editor } = useCueEditor(session)
  useFocusReturn()
  const { subtitleMode, transcriptItems, durationInSeconds } = session.renderProps
  // Either export locks both buttons. The video export may have been started before this dialog
  // was opened.
  const isBusy = isWritingFile || Boolean(session.runningExport)
  const hasCues = transcriptItems.length > 0

  const writeFile = async () => {
    // Set before the typed text is saved, so that the buttons are locked during that wait too. A
    // failed export also reaches the reset below, because exportSubtitleFile never rejects.
    setWritingFile(true)
    if (await editor.saveTyped()) await exportSubtitleFile(host, session, format)
    setWritingFile(false)
  }
  // Needs no flag of its own, since exportVideo sets session.runningExport. A second click while
  // the text is still being saved can't start a parallel export, because exportVideo returns when
  // one is running.
  const writeVideo = async () => {
    if (await editor.saveTyped()) await exportVideo(host, session, mode)
  }
  return (
    <Dialog
      opened
      withBorder={false}
      size={WIDTH_PX}
      position={place}
      className={css.dialog}
      role="dialog"
      aria-label={t('sivu222', '导出')}
      onKeyDown={({ key }) => key === 'Escape' && onClose()}
    >
      <header>
        <h2>{t('sivu222', '导出')}</h2>
        <CloseButton autoFocus onClick={onClose} />
      </header>
      {isVideoMediaFile(session.file) && (
        <section className={css.export}>
          <h3>
            {t('sivu653', '导出视频')}
            <small>
              {t('sivu464', '字幕模式')}: {t(...modeTexts[subtitleMode])}
            </small>
          </h3>
          <InlineField label={t('sivu654', '性能')}>
            <TileGroup
              label={t('sivu654', '性能')}
              value={mode}
              tiles={[
                { value: 'fast', label: t('sivu655', '更快'), sign: <Zap size={16} /> },
                { value: 'quality', label: t('sivu656', '更清晰'), sign: <Gem size={16} /> },
              ]}
              onChange={setMode}
            />
          </InlineField>
          <Button
            variant="filled"
            loading={Boolean(session.runningExport)}
            disabled={isBusy || !hasCues || !durationInSeconds}
            onClick={writeVideo}
          >
            {t('sivu653', '导出视频')}
          </Button>
        </section>
      )}
      <section className={css.export}>
        <h3>{t('sivu657', '导出字幕')}</h3>
        <InlineField label={t('sivu388', '格式')}>
          <TileGroup
            label={t('sivu388', '格式')}
            value={format}
            tiles={subtitleFileFormats.map((value) => ({ value, label: value.toUpperCase() }))}
            onChange={setFormat}
          />
        </InlineField>
        <Button loading={isWritingFile} disabled={isBusy || !hasCues} onClick={writeFile}>
          {t('sivu657', '导出字幕')}
        </Button>
      </section>
    </Dialog>
  )
})

/** Places the dialog beside the panel as far as the window has room, also when its size changes. */
function placeBesidePanel() {
  const panelWidth = document.getElementById('ai-sidebar')?.offsetWidth ?? 0
  // With a panel of 400px, a window of 1200px gives min(424, 748) = 424px. A window of 800px gives
  // 348px, which leaves 16px free on the left, and one of 460px would give 8px, so the 16px
  // minimum applies.
  return { bottom: 24, right: `max(16px, min(${panelWidth + 24}px, 100vw - ${WIDTH_PX + 16}px))` }
}

function useFocusReturn() {
  // Read during the first render, before the close button's autoFocus takes the focus away from
  // this element.
  const [before] = useState(() => document.activeElement)
  useEffect(
    () => () => {
      // Runs when the dialog unmounts. Without preventScroll the browser could scroll the page to
      // the element.
      if (before instanceof HTMLElement) before.focus({ preventScroll: true })
    },
    [before],
  )
}
