// The instructions for the pages of a long text. They don't depend on the language of the question.
import type { Question } from './questions'

export const pageLabel = (page: number, pageCount: number): string => `(第 ${page}/${pageCount} 页)`

export function constructPageQuery(
  question: Question,
  name: string,
  page: number,
  pageCount: number,
): string {
  const { query, isNeedAllContext, isTranslation } = question
  const label = pageLabel(page, pageCount)
  if (isTranslation) return `请翻译以下内容${label}：\n${query}`
  return `这是${name}的${label}内容，${isNeedAllContext ? '请基于这部分内容回答' : '请回答'}：\n${query}`
}

export function constructSummaryQuery(question: Question, pageCount: number): string {
  const { query, isNeedAllContext, isTranslation } = question
  if (isTranslation) return `请基于以上${pageCount}页的内容，翻译：\n${query}`
  if (isNeedAllContext) return `请基于以上${pageCount}页的内容，回答：\n${query}`
  return `请总结以上${pageCount}页的内容，并回答：\n${query}`
}

export const multiFileQuery = (answers: string[], query: string): string =>
  `=== Multi-file summary ===\n${answers.join('\n\n')}\n\nAnswer based on all of the above:\n${query}`
