import { storeMessage } from '../../../common/texts'
import { confirm } from '../../../kit'

/** Asks before a new transcription replaces subtitles. Resolves to true at once if there are none. */
export async function confirmReplacing(cueCount: number): Promise<boolean> {
  if (!cueCount) return true
  return confirm({
    title: storeMessage('sivu5432', '替换已有字幕？'),
    text: storeMessage('sivu5433', '此文件已有 {{count}} 条字幕。重新转写会将其替换，包括您的修改和译文。', {
      count: cueCount,
    }),
    action: storeMessage('sivu455', '开始转写'),
  })
}
