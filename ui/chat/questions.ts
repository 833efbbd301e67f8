// Questions that the user has saved for reuse. An empty chat offers the first of them. Each workspace has its own.
import type { Sivu } from '../common/host'
import { readRootPart } from '../common/root-part'
import { lookUpKey, type TextPair } from '../common/texts'
import type { WorkspaceList, WorkspaceSession } from '../library'

const FILE_NAME = 'questions'

/** They are stored as keys, so that they follow the language. */
const DEFAULT_QUESTIONS: TextPair[] = [
  ['sivu35', '从麦肯锡顾问的角度，分析这个内容背后的战略价值、市场机会和长期影响'],
  ['sivu36', '像哈佛商学院教授一样，从商业模式、竞争优势和价值创造角度深度分析这个话题'],
  ['sivu37', '以斯坦福大学研究员的严谨性，帮我识别关键假设、潜在风险和验证方法'],
  ['sivu38', '从系统工程专家的角度，帮我构建全面的知识框架，分析要素间的相互作用和反馈循环'],
  ['sivu39', '像复杂系统科学家一样，识别这个问题的关键节点、杠杆点和系统性解决方案'],
]

/** Includes the keys under which older versions stored the defaults, and which are not in the text tables. */
const STORED_KEYS = new Map<string, string>([
  ...DEFAULT_QUESTIONS,
  ...DEFAULT_QUESTIONS.map(([, text], index) => [`chatPanel.recommendations.${index}`, text] as const),
])

export interface ListedQuestion {
  /** Tells equal questions apart. */
  id: string
  text: string
}

export class QuestionStore {
  readonly #session: WorkspaceSession
  readonly #list: WorkspaceList<readonly string[]>

  constructor(host: Sivu, session: WorkspaceSession) {
    this.#session = session
    this.#list = session.list<readonly string[]>({
      name: 'recommended questions',
      initial: [],
      load: async () => toQuestions(await readRootPart(host, FILE_NAME)),
      save: (list) => host.file.saveFileData('', { fileName: FILE_NAME, contents: list }),
    })
  }

  /**
   * The questions in the language of the window. Components that read them must use `useText` to follow its changes.
   */
  get questions(): ListedQuestion[] {
    const counts = new Map<string, number>()
    return this.#list.value.map((entry) => {
      const count = (counts.get(entry) ?? 0) + 1
      counts.set(entry, count)
      return { id: `${entry}::${count}`, text: translateStoredQuestionKey(entry) }
    })
  }

  /** Adds a question in front of the others. */
  async add(question: string) {
    const text = question.trim()
    if (text) await this.#session.change(this.#list, (list) => [text, ...list])
  }

  async remove(index: number) {
    const removed = this.#list.value[index]
    await this.#session.change(this.#list, (list) => {
      const at = list[index] === removed ? index : list.indexOf(`${removed}`)
      return at < 0 ? list : list.toSpliced(at, 1)
    })
  }

  /** Moves a question to the place of another one. Those in between move by one. */
  async move(from: number, to: number) {
    const moved = this.#list.value[from]
    if (moved === undefined || from === to) return
    await this.#session.change(this.#list, (list) => {
      const at = list[from] === moved ? from : list.indexOf(moved)
      return at < 0 ? list : list.toSpliced(at, 1).toSpliced(to, 0, moved)
    })
  }
}

/** Without stored questions returns the defaults, which are not written until the user changes the list. */
function toQuestions(stored: unknown): readonly string[] {
  const questions = Array.isArray(stored) ? stored.filter((one) => typeof one === 'string') : []
  return questions.length ? questions : DEFAULT_QUESTIONS.map(([key]) => key)
}

function translateStoredQuestionKey(entry: string): string {
  const defaultText = STORED_KEYS.get(entry)
  return defaultText ? lookUpKey(entry, defaultText) : entry
}
