// Answers a question about a long file, or about many retrieved passages, page by page. A final call merges the
// answers.
import { cutText } from '../../../../base/cut-text'
import { type FileContext, isErrorResponse } from '../../../../base/plugin/chat'
import { constructPageQuery, constructSummaryQuery, pageLabel } from '../prompts/pages'
import { fileBlock } from '../prompts/questions'
import { type Ask, systemMessage, userMessage } from './chain-model'
import type { ChainChatContext } from './chat-context'
import { countTokens, groupByTokens, sumTokens } from './tokens'

/** This share of a limit is used, because token counts are estimates and the instructions need room too. */
const SAFETY_FACTOR = 0.8
/** The furthest that a cut between two pages may move back to fall between words. */
const MAX_CUT_SHIFT_CHARS = 100
const PASSAGES_NAME = '相关文档'

export class PagedQuestion {
  readonly #singleCallLimit: number
  readonly #pageBudget: number

  constructor(
    private readonly ask: Ask,
    private readonly context: ChainChatContext,
    maxOutputTokens: number,
  ) {
    const { maxTokens } = context
    // When the output limit is as large as the whole context, half of the context is used for the input.
    const inputTokens = maxTokens > maxOutputTokens ? maxTokens - maxOutputTokens : maxTokens / 2
    this.#singleCallLimit = Math.floor(inputTokens * SAFETY_FACTOR)
    this.#pageBudget = Math.max(1, Math.floor(this.#singleCallLimit * SAFETY_FACTOR))
  }

  async processFileInBatches(file: FileContext): Promise<string> {
    const { fileName, text } = file
    const { context } = this
    if (countTokens(text) <= this.#singleCallLimit) return this.#send(fileBlock(file), context.query)

    const parts = splitIntoPages(text, this.#pageBudget)
    const answers = await this.#answerPages(parts, fileName, (part, page) =>
      fileBlock({ fileName: `${fileName} ${pageLabel(page, parts.length)}`, text: part }),
    )
    const overview = fileBlock({ fileName: `${fileName} 总结`, text: answers })
    return this.#send(overview, constructSummaryQuery(context, parts.length))
  }

  /** Each group contains the passages of one file and is never split. */
  async processEmbeddings(groups: FileContext[]): Promise<string> {
    const { context } = this
    const blocks = (files: FileContext[]) => files.map(fileBlock).join('\n\n')
    if (sumTokens(groups) <= this.#singleCallLimit) return this.#send(blocks(groups), context.query)

    const parts = groupByTokens(groups, this.#pageBudget).map(blocks)
    const answers = await this.#answerPages(
      parts,
      PASSAGES_NAME,
      (part, page) => `=== 第 ${page}/${parts.length} 页 ===\n${part}`,
    )
    return this.#send(`=== 总结 ===\n${answers}`, constructSummaryQuery(context, parts.length))
  }

  async #answerPages(parts: string[], name: string, frame: (part: string, page: number) => string) {
    const answers: string[] = []
    for (const [index, part] of parts.entries()) {
      const query = constructPageQuery(this.context, name, index + 1, parts.length)
      const answer = await this.#send(frame(part, index + 1), query)
      if (isErrorResponse(answer)) break
      answers.push(answer)
    }
    return answers.join('\n\n')
  }

  #send(material: string, query: string): Promise<string> {
    return this.ask([systemMessage(this.context.systemPrompt), userMessage(`${material}\n\n${query}`)])
  }
}

/**
 * Splits the text into parts of about equal length. When the tokens are spread unevenly, one more page may be needed.
 */
export function splitIntoPages(text: string, budget: number): string[] {
  const pageCount = Math.ceil(countTokens(text) / budget)
  const pages: string[] = []
  for (let rest = text; rest; ) {
    const pagesLeft = Math.max(1, pageCount - pages.length)
    let page = pagesLeft === 1 ? rest : cutBetweenWords(rest, Math.ceil(rest.length / pagesLeft))
    for (let tokens = countTokens(page); tokens > budget && page.length > 2; tokens = countTokens(page)) {
      page = cutBetweenWords(page, Math.floor((page.length * budget) / tokens))
    }
    pages.push(page)
    rest = rest.slice(page.length)
  }
  return pages
}

function cutBetweenWords(text: string, length: number): string {
  const start = cutText(text, Math.max(2, length)) // Two code units always contain a whole character.
  const lastGap = Math.max(start.lastIndexOf(' '), start.lastIndexOf('\n'))
  return lastGap > 0 && start.length - lastGap <= MAX_CUT_SHIFT_CHARS ? start.slice(0, lastGap + 1) : start
}
