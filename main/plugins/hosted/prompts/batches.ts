// The instructions for batches of whole files, in the language of the question.
import type { FileContext } from '../../../../base/plugin/chat'
import type { Question } from './questions'

export function constructBatchPrompt(systemPrompt: string, batch: FileContext[]): string {
  const files = batch.map(
    ({ fileName, text }) => `=== File start: ${fileName} ===\n${text}\n=== File end: ${fileName} ===\n\n`,
  )
  return `${systemPrompt}\n\n${files.join('')}`
}

/** `number` is the number of the batch, counted from 1. */
export function constructBatchQuery(
  question: Question,
  batch: FileContext[],
  number: number,
  count: number,
): string {
  const { query, userLang, isNeedAllContext, isTranslation } = question
  if (isTranslation) return query
  const texts = instructions[userLang]
  const names = batch.map(({ fileName }) => fileName).join(', ')
  if (!isNeedAllContext) return `${texts.answerBatch(names, number, count)}\n\n${query}`
  return count > 1 ? texts.summarizeBatch(names) : texts.summarizeAll(names, query)
}

export function constructFinalQuery({ query, userLang, isNeedAllContext, isTranslation }: Question): string {
  if (isNeedAllContext) return instructions[userLang].finalSummary
  return isTranslation ? query : `${instructions[userLang].finalAnswer}\n\n${query}`
}

interface Instructions {
  answerBatch(names: string, number: number, count: number): string
  summarizeBatch(names: string): string
  summarizeAll(names: string, query: string): string
  finalAnswer: string
  finalSummary: string
}

const instructions: Record<Question['userLang'], Instructions> = {
  zh: {
    answerBatch: (names, number, count) =>
      `这是第${number}批（共${count}批）文件。请根据以下文件内容回答问题，确保在回答中引用相关文件内容：[${names}]`,
    summarizeBatch: (
      names,
    ) => `请分别针对以下文件 [${names}] 的内容，进行回答，如果是需要进行总结，请按照下列格式进行：
1. 单独分析每个文件：
   - 提炼主要观点和关键信息
   - 重要内容使用引用格式
   - 标注来源
2. 分析完所有文件后，仅在有多个文件时进行综合分析：
   - 比较各文件的异同
   - 归纳共同主题
   - 给出整体见解

请确保每个文件都有独立的分析部分。`,
    summarizeAll: (names, query) => `请分析以下文件 [${names}] 并回答问题，要求：
1. 对每个文件分别进行分析
2. 重要内容使用引用格式
3. 标注来源
4. 最后给出综合见解

问题：${query}`,
    finalAnswer: '请对之前所有文件的结果进行最终回答,确保在回答中引用相关文件内容：',
    finalSummary: `请对之前所有文件的分析结果进行最终回答：
1. 保持每个文件的分析相互独立
2. 突出每个文件各自的观点
3. 对各文件进行比较
4. 给出整体见解`,
  },
  en: {
    answerBatch: (names, number, count) =>
      `This is batch ${number} of ${count}. Please answer the question based on the following file content: [${names}]`,
    summarizeBatch: (
      names,
    ) => `Please answer each file [${names}] separately, if you need to summarize, please follow the following format:
1. Analyze each file on its own:
   - Give its main points and key information
   - Use the quote format for important content
   - Mark the sources
2. After all files, and only when there are several, give a combined analysis:
   - Agreements and differences
   - Common themes
   - Overall insight

Ensure to maintain separate analysis sections for each file.`,
    summarizeAll: (names, query) => `Please analyze each file [${names}] separately and answer the question:
1. Give a separate analysis for each file
2. Use the quote format for important content
3. Mark sources as [filename:page]
4. End with a combined insight

Question: ${query}`,
    finalAnswer:
      'Please provide a final answer of all previous file analyses. Please answer the question based on the following file content: ',
    finalSummary: `Please provide a final answer of all previous file analyses:
1. Keep the analysis of each file separate
2. Bring out each file's own view
3. Compare the files with one another
4. Give an overall insight`,
  },
}
