import { storeMessage } from '../../../common/texts'
import { confirm } from '../../../kit'

/** Asks before a new transcription replaces subtitles. Resolves to true at once if there are none. */
export const confirmReplacing = async (cueCount: number): Promise<boolean> =>
  !cueCount ||
  ask(
    storeMessage('sivu5433', '此文件已有 {{count}} 条字幕。重新转写会将其替换，包括您的修改和译文。', {
      count: cueCount,
    }),
  )

/** Asks before a new transcription replaces the result file of a recording outside the library. */
export const confirmReplacingFile = (): Promise<boolean> =>
  ask(
    storeMessage('sivu5434', '所选文件中有 {{count}} 个已有字幕。重新转写会将其替换，包括您的修改和译文。', {
      count: 1,
    }),
  )

const ask = (text: string) =>
  confirm({
    title: storeMessage('sivu5432', '替换已有字幕？'),
    text,
    action: storeMessage('sivu455', '开始转写'),
  })
