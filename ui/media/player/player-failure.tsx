import { Button } from '@mantine/core'
import { type TextPair, useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { useDocumentActions } from '../../library'
import type { PlaybackFailure } from './playback'
import css from './player.module.css'

const texts: Record<PlaybackFailure, TextPair> = {
  missing: ['sivu13', '文件不存在'],
  format: ['sivu3151', '无法播放此媒体格式'],
  picture: ['sivu3152', '无法播放此文件的画面'],
}

interface PlayerFailureProps {
  failure: PlaybackFailure
  file: LibraryFileRecord
}

/**
 * Shown in place of the picture when it can't be played. The button opens the file's folder, since another program may
 * be able to play it.
 */
export function PlayerFailure({ failure, file }: PlayerFailureProps) {
  const t = useText()
  const { openFolder } = useDocumentActions()
  return (
    <div className={css.failure} role="alert">
      <p>{t(...texts[failure])}</p>
      {failure !== 'missing' && (
        <Button onClick={() => void openFolder(file)}>{t('sivu127', '打开文件夹')}</Button>
      )}
    </div>
  )
}
