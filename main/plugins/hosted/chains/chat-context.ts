// Prepares the answer to a question with documents: its class, its system prompt, and the texts of the documents.
import type { FileContext, PluginChatOptions } from '../../../../base/plugin/chat'
import { DOCUMENT_ASSISTANT_PROMPT, type Question, TRANSLATION_ASSISTANT_PROMPT } from '../prompts/questions'
import type { ChainModel } from './chain-model'
import { chainLoadDocuments } from './documents'
import { countTokens } from './tokens'

/** Tokens that are reserved for the instructions around the files. */
const RESERVED_TOKENS = 500

export interface ChainChatContext extends Question {
  systemPrompt: string
  maxTokens: number
  /** The tokens that are left for the file contexts. May be zero or negative. */
  availableContextTokens: number
  fileContexts: FileContext[]
}

export async function getChatContext(
  model: ChainModel,
  options: PluginChatOptions,
  signal: AbortSignal,
): Promise<ChainChatContext> {
  const { query, modelName = '', prompt, config } = options
  const maxTokens = config?.maxTokens ?? model.getMaxTokens(modelName)
  const questionClass = await model.checkIsSummary(query, modelName, signal)
  const isTranslation = ['translation', 'Translation'].includes(questionClass)
  const systemPrompt = isTranslation ? TRANSLATION_ASSISTANT_PROMPT : prompt || DOCUMENT_ASSISTANT_PROMPT
  return {
    query,
    userLang: /[\u4e00-\u9fff]/.test(query) ? 'zh' : 'en',
    isNeedAllContext: ['summary', 'Summary'].includes(questionClass),
    isTranslation,
    systemPrompt,
    maxTokens,
    availableContextTokens: maxTokens - countTokens(systemPrompt) - countTokens(query) - RESERVED_TOKENS,
    fileContexts: await gatherFileContexts(options),
  }
}

async function gatherFileContexts({ contexts = [], files = [], embeddings = [] }: PluginChatOptions) {
  const gathered: FileContext[] = contexts.map((text) => ({ text, fileName: '' }))
  if (files.length > 0 && embeddings.length > 0) return [...gathered, ...embeddings]
  for (const { filePath, fileName } of files) {
    const pages = await chainLoadDocuments(filePath)
    gathered.push({ text: pages.map(({ pageContent }) => pageContent).join('\n'), fileName })
  }
  return gathered
}
