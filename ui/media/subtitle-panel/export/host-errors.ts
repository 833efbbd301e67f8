import { storeMessage, type TextPair } from '../../../common/texts'

/** The host says them in Chinese. */
const HOST_ERRORS: TextPair[] = [
  ['sivu3100', '缺少视频文件路径'],
  ['sivu3101', '视频文件不存在'],
  ['sivu3102', '当前视频暂无可导出的字幕'],
  ['sivu3103', '当前文件不包含可导出的视频轨道'],
  ['sivu3104', '当前 ffmpeg 未检测到可用的视频编码器'],
  ['sivu3105', '不能覆盖原视频，请选择其他文件名'],
  ['sivu3106', '未生成可用的字幕贴图资源'],
]

/** In the window's language. What ffmpeg or the system complain of stays as it is. */
export function translateHostError(error: string | undefined): string | undefined {
  const known = HOST_ERRORS.find(([, text]) => text === error)
  return known ? storeMessage(...known) : error
}
