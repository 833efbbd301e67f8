/*
 * Checks the names and summaries that decorateTaskStepsForDisplay gives to steps. A table pairs
 * each expected Chinese name with the step fields that lead to it, and shown runs them through the
 * code as a list of one step. The language is state that the tests share through instance: hooks
 * set it to zh before each test and to en after it, and the last test switches to English by
 * itself.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { instance } from '../../common/texts'
import type { ChatTaskStep } from '../types'
import { decorateTaskStepsForDisplay } from './display-names'

beforeEach(() => void instance.changeLanguage('zh'))
afterEach(() => void instance.changeLanguage('en'))

type Step = Partial<ChatTaskStep>
/**
 * Fields of the given step replace the defaults, so the row with {} tests an empty name in the
 * running state, which becomes 处理中：工具.
 */
const shown = (step: Step) => {
  const [first] = decorateTaskStepsForDisplay([{ id: '1', name: '', status: 'running', ...step }])
  return { name: first?.displayName, summary: first?.displaySummary }
}

/**
 * The operationId in the payload takes precedence over the tool name, so a step called
 * plugin.operation_exec is still named as a video download.
 */
const download = (title: string) =>
  JSON.stringify({ operationId: 'ytdlp_download_video', result: { info: { title } } })

// A running step gets 正在 only when its name begins with a listed Chinese verb: 读取文档 becomes
// 正在读取文档, but 获取模型列表 gets 处理中：. The summary that ends in "dura" is not valid JSON, so a regular
// expression finds its title.
test.each<[string, Step]>([
  // tools
  ['正在读取文档', { name: 'doc.read' }],
  ['已完成：读取文档', { name: 'doc.read', status: 'completed' }],
  ['正在检索文档', { name: 'mcp__sivu_docs__doc_search' }],
  ['正在下载视频', { name: 'plugin.ytdlp_download_video' }],
  ['执行失败：更新任务清单', { name: 'TodoWrite', status: 'error' }],
  ['处理中：获取模型列表', { name: 'plugin.fetch_model' }],
  ['处理中：frobnicate', { name: 'mcp__server__frobnicate' }],
  [
    `待执行：下载《${'x'.repeat(28)}…》视频`,
    { name: 'plugin.operation_exec', status: 'pending', summary: download('x'.repeat(40)) },
  ],
  ['正在下载《鲸》视频', { name: 'plugin.ytdlp_download_video', summary: '{"info":{"title":"鲸","dura' }],
  ['正在执行 Ytdlp 插件能力', { name: 'plugin.operation_exec', summary: '{"pluginId":"Ytdlp"}' }],
  [
    '正在解析《Whales》信息',
    {
      name: 'plugin.x',
      summary: '{"content":[{"text":"{\\"method\\":\\"video.info\\",\\"title\\":\\"Whales\\"}"}]}',
    },
  ],
  // subagents
  ['处理中：文档问答', { kind: 'subagent', name: 'document-qa', summary: 'doc.read' }],
  ['处理中：比较两章', { kind: 'subagent', name: 'doc-reader: 比较两章' }],
  ['正在分析鲸鱼的食物', { kind: 'subagent', name: 'doc-reader', summary: '分析鲸鱼的食物' }],
  // the to-do list of the model
  ['正在整理答案', { kind: 'todo', name: '2) 整理答案' }],
  ['处理中：让我检索 sources', { kind: 'todo', name: 'Let me search for sources' }],
  ['处理中：答案整理', { kind: 'todo', name: 'Write the summary' }],
  ['处理中：PDF 转 Markdown', { kind: 'todo', name: 'Read report.pdf' }],
  ['处理中：my.notes.txt', { kind: 'todo', name: 'my_notes.txt' }],
  ['待执行：3 sources', { kind: 'todo', name: '3 sources', status: 'pending' }],
  ['处理中：进行deep流程', { kind: 'todo', name: '使用「deep」技能流程' }],
  // names that already contain the state
  ['下载失败', { name: '下载失败', status: 'error' }],
  ['正在思考', { name: '正在思考' }],
  ['处理中：工具', {}],
])('%s', (name, step) => {
  expect(shown(step).name).toBe(name)
})

test('a summary names tools readably and keeps its web addresses', () => {
  // Both doc.read and skill also occur inside the address, where a plain replacement would change
  // them and break the link.
  const summary = 'Called doc.read for https://x.org/doc.read?skill=1 with a skill'
  expect(shown({ summary }).summary).toBe('Called 读取文档 for https://x.org/doc.read?skill=1 with a 流程')
})

test('what a model writes in English stays English for those who read English', async () => {
  // The language is read each time a name is built, so the switch must be complete before shown is
  // called.
  await instance.changeLanguage('en')
  expect(shown({ kind: 'todo', name: 'Let me search for sources' }).name).toBe(
    'In progress: Let me search for sources',
  )
  expect(shown({ name: 'doc.read', status: 'completed' }).name).toBe('Done: Read Document')
})
