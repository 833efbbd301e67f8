/*
 * Translates a message of the host by trying three lookups in turn: the whole message in a map of
 * fixed Chinese texts, then a list of patterns, then the part before the first colon in the same
 * map. Named groups of a pattern fill the placeholders of its text. A message that none of the
 * three knows is returned unchanged.
 */
import { withReason } from '../../base/request-error'
import { storeMessage, type TextPair } from './texts'

/** The host says these in Chinese whatever the language, because other callers compare them. */
const HOST_MESSAGES: TextPair[] = [
  ['sivu6', '导出失败'],
  ['sivu596', '翻译失败'],
  ['sivu1023', '同步失败'],
  ['sivu1357', '下载失败'],
  ['sivu1369', '插件更新失败'],
  ['sivu1379', '文档转 Markdown 失败'],
  ['sivu2590', '连接测试失败'],
  ['sivu3100', '缺少视频文件路径'],
  ['sivu3101', '视频文件不存在'],
  ['sivu3102', '当前视频暂无可导出的字幕'],
  ['sivu3103', '当前文件不包含可导出的视频轨道'],
  ['sivu3104', '当前 ffmpeg 未检测到可用的视频编码器'],
  ['sivu3105', '不能覆盖原视频，请选择其他文件名'],
  ['sivu3106', '未生成可用的字幕贴图资源'],
  ['sivu3950', '源文件不存在'],
  ['sivu3951', '同步已取消'],
  ['sivu3952', '请求失败'],
  ['sivu3953', '代理测试失败'],
  ['sivu3954', '请求错误'],
  ['sivu3955', '导出文件失败'],
  ['sivu3956', '保存链接失败'],
  ['sivu3957', '导出字幕文件失败'],
  ['sivu3958', '缺少文件路径'],
  ['sivu3959', '缺少文件路径，无法提取全文上下文'],
  ['sivu3960', '未能提取文件正文内容'],
  ['sivu3961', '未找到可用的 Embedding 服务，请先在服务设置中配置 SDK 地址、API Key 与 Embedding 模型'],
  ['sivu3962', '无法获取音频时长'],
  ['sivu3963', '无法获取音频采样率'],
  ['sivu3964', '模型列表获取失败'],
  ['sivu3965', '服务启动失败'],
  ['sivu3966', '服务停止失败'],
  ['sivu3967', '插件导入失败'],
  ['sivu3968', '语音生成失败'],
  ['sivu3969', '下载启动超时'],
  ['sivu3970', '下载被中断'],
  ['sivu3971', '向量嵌入处理失败'],
  ['sivu3972', '检索上下文失败'],
  ['sivu3973', '提取文档上下文失败'],
]

/** Told in English, or with a value in them. The names of the groups are the texts' placeholders. */
const MESSAGE_PATTERNS: [told: RegExp, text: TextPair][] = [
  [/^Service "(?<name>.*)" is currently unavailable\.$/, ['sivu3930', '服务「{{name}}」当前不可用。']],
  [
    /^Model "(?<model>.*)" is currently unavailable for service "(?<name>.*)"\.$/,
    ['sivu3931', '服务「{{name}}」当前无法使用模型「{{model}}」。'],
  ],
  [
    /^No available (AI service|service runtime)\. Please configure .* first\.$/,
    ['sivu3932', '没有可用的 AI 服务，请先在设置中配置。'],
  ],
  [/^The workspace folder is missing: (?<path>.*)$/s, ['sivu3933', '工作空间的文件夹不存在：{{path}}']],
  [
    /^The agent reached its limit of steps for one question\.$/,
    ['sivu3934', 'Agent 已达到单个问题的步数上限。'],
  ],
  [/^The agent's process ended without an answer\.$/, ['sivu3935', 'Agent 进程已结束，但没有给出回答。']],
  [/^The model refused to answer\.$/, ['sivu3936', '模型拒绝回答。']],
  [/^The answer exceeds the model's output limit\.$/, ['sivu3937', '回答超出了模型的输出上限。']],
  [/^No transcript units were available for segmentation\.$/, ['sivu3938', '没有可重新分句的转写内容。']],
  [/^Transcript segmentation produced an empty subtitle list\.$/, ['sivu3939', '重新分句没有得到任何字幕。']],
  [/^Selected folder does not contain SKILL\.md$/, ['sivu3940', '所选文件夹中没有 SKILL.md']],
  [/^Skill folder already exists: (?<name>.*)$/, ['sivu3941', '技能文件夹已存在：{{name}}']],
  [/^Invalid source folder name$/, ['sivu3942', '文件夹名称无效']],
  [
    /^(Failed to fetch dynamically imported module|Unable to preload CSS)/,
    ['sivu4201', '无法读取这部分程序。Sivu 可能在运行期间被更新了。'],
  ],
  [/^Skill not found$/, ['sivu3943', '未找到技能']],
  [/^(?<name>\S+) 不是数组格式$/, ['sivu3944', '{{name}} 不是数组格式']],
  [
    /^(?<detail>(?:connect|getaddrinfo) E[A-Z_]+\b.*)$/,
    ['sivu2368', '无法连接到服务，请检查服务地址和网络。（{{detail}}）'],
  ],
]

/**
 * Keyed by the Chinese text, so a message must match it character for character. If two entries
 * had the same text, the later one would replace the earlier.
 */
const pairs = new Map(HOST_MESSAGES.map((pair) => [pair[1], pair]))

/** What was said, and the reason behind a colon. */
const WITH_REASON = /^(?<said>[^:：]+)[:：]\s*(?<reason>.*)$/s

/** In the language of the window. A reason behind the message, and all texts that are not the host's own, stay. */
export function translateHostMessage(message: string): string {
  const whole = pairs.get(message)
  if (whole) return storeMessage(...whole)
  for (const [told, text] of MESSAGE_PATTERNS) {
    // No pattern has the g flag, so exec keeps no position between calls and these shared
    // expressions can be used again.
    const match = told.exec(message)
    // The groups are undefined for a pattern without named ones, whose text has no placeholders to
    // fill.
    if (match) return storeMessage(...text, match.groups)
  }
  // Splits at the first colon, ASCII or full-width: "请求失败：超时" gives "请求失败" and the reason "超时".
  // Later colons, as in an address with a port, stay in the reason.
  const { said = '', reason = '' } = WITH_REASON.exec(message)?.groups ?? {}
  const pair = pairs.get(said)
  return pair ? withReason(storeMessage(...pair), reason) : message
}
