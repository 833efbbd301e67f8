// Finds yt-dlp and checks how old it is.
import { isAbsolute } from 'node:path'
import type { PluginContext } from '../../base/plugin/context'
import { textOf } from '../../base/values'
import { describeProgram, type EngineStatus } from '../common/engine-status'
import { EngineError, explainError } from '../common/errors'
import { isFile } from '../common/output-files'
import { type Program, requireProgram } from '../common/programs'

const YTDLP: Program = { name: 'yt-dlp', command: 'yt-dlp', licence: 'Unlicense', debianPackages: 'yt-dlp' }

const MAX_AGE_DAYS = 90 // Large sites change their pages about this often.
const DAY_MS = 24 * 60 * 60 * 1000

/** `programPath` is a setting. It must never come from the options of a call, which the agent's model writes. */
export async function requireYtdlp(context: PluginContext): Promise<string> {
  const path = textOf(context.programPath)
  if (!path) return requireProgram(YTDLP)
  if (!isAbsolute(path) || !(await isFile(path))) throw new EngineError(texts.wrongPath(path))
  return path
}

export async function describeYtdlp(context: PluginContext): Promise<EngineStatus> {
  try {
    const status = await describeProgram(context, YTDLP, await requireYtdlp(context))
    return ageInDays(status.version) > MAX_AGE_DAYS ? { ...status, advice: texts.outdated } : status
  } catch (error) {
    return { name: YTDLP.name, licence: YTDLP.licence, advice: explainError(error) }
  }
}

/** The version is the date of the release, such as "2023.03.04". */
function ageInDays(version = ''): number {
  const [year = Number.NaN, month = 1, day = 1] = version.split('.').map(Number)
  return version ? (Date.now() - Date.UTC(year, month - 1, day)) / DAY_MS : 0
}

const texts = {
  wrongPath: (path: string) => ({
    en: `There is no program at ${path}; correct the full path of yt-dlp in the plugin's settings, or clear it.`,
    zh: `${path} 处没有程序，请在插件设置中更正 yt-dlp 的完整路径，或将其清空。`,
    zh_tw: `${path} 沒有程式，請在外掛設定中更正 yt-dlp 的完整路徑，或將它清空。`,
    ja: `${path} にプログラムがありません。プラグインの設定で yt-dlp のフルパスを修正するか、空欄にしてください。`,
  }),
  outdated: {
    en: `This yt-dlp is over ${MAX_AGE_DAYS} days old, and large sites need a recent one. Update it, or enter the path of a newer one below.`,
    zh: `这个 yt-dlp 已发布超过 ${MAX_AGE_DAYS} 天，而大型网站需要较新的版本。请更新它，或在下方填写新版本的路径。`,
    zh_tw: `這個 yt-dlp 已發布超過 ${MAX_AGE_DAYS} 天，而大型網站需要較新的版本。請更新它，或在下方填入新版本的路徑。`,
    ja: `この yt-dlp は公開から ${MAX_AGE_DAYS} 日以上経っています。大手サイトには新しい版が必要です。更新するか、下に新しい版のパスを入力してください。`,
  },
}
