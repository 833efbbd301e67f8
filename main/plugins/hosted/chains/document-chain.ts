// Turns a document into one summary or one mind map. A text that is too long for one call is split into groups of
// chunks, and a final call merges the results of the groups.
import { chunk as splitList } from 'es-toolkit'
import type { ChatMessage, ModelLimits } from '../../../../base/plugin/chat'
import { mindMapFrame, summaryFrame } from '../prompts/document-frames'
import { type ChainModel, DEFAULT_TEMPERATURE, systemMessage, userMessage } from './chain-model'
import { type DocumentChunk, processDocuments } from './documents'
import { INPUT_SHARE, sumTokens } from './tokens'

export type DocumentChainType = 'summary' | 'mindmap'

export interface DocumentChainOptions {
  text?: string
  /** The document to load. It takes precedence over `text`. */
  filePath?: string
  modelName: string
  /** Replaces the built-in instruction. */
  prompt?: string
  /** Called with each piece as JSON text, which holds its `content` and the step of the chain that it comes from. */
  onChunk?: (json: string) => void
  signalId?: string
  config?: ModelLimits
}

const frames = { summary: summaryFrame, mindmap: mindMapFrame }

export async function runDocumentChain(
  model: ChainModel,
  type: DocumentChainType,
  { text, filePath, modelName, prompt, onChunk, config }: DocumentChainOptions,
  signal: AbortSignal,
): Promise<string> {
  const ask = (messages: ChatMessage[], origin: object) =>
    model.complete(
      {
        model: modelName,
        messages,
        temperature: DEFAULT_TEMPERATURE,
        max_output_tokens: config?.maxOutputTokens,
      },
      { signal, onChunk: onChunk && ((content) => onChunk(JSON.stringify({ content, ...origin }))) },
    )
  const promptTemplate = frames[type](prompt)
  const maxTokens = config?.maxTokens ?? model.getMaxTokens(modelName)
  const chunks = await processDocuments({ text, filePath, maxTokens })
  const maxChunksPerRequest = chunksPerCall(chunks, maxTokens)

  if (chunks.length <= maxChunksPerRequest) {
    const document = chunks.map((chunk) => chunk.text).join('\n\n')
    return ask([userMessage(`${promptTemplate}\n\n${document}`)], { isFinalResult: true })
  }

  const results: string[] = []
  for (const [chunkIndex, group] of splitList(chunks, maxChunksPerRequest).entries()) {
    const first = chunkIndex * maxChunksPerRequest
    const origin = { chunkIndex, maxChunksPerRequest, chunkPages: `${first}-${first + group.length}` }
    results.push(await ask(groupMessages(promptTemplate, group), origin))
  }
  return ask(finalMessages(promptTemplate, type, results), { isFinalResult: true })
}

function chunksPerCall(chunks: DocumentChunk[], maxTokens: number): number {
  const tokens = sumTokens(chunks)
  if (tokens === 0) return Number.POSITIVE_INFINITY
  return Math.max(1, Math.floor((maxTokens * INPUT_SHARE) / (tokens / chunks.length)))
}

const groupMessages = (promptTemplate: string, group: DocumentChunk[]): ChatMessage[] => [
  systemMessage(`${promptTemplate}\n\nPlease process the following document sections.`),
  ...group.map(({ text }, index) => userMessage(`Document section ${index + 1}:\n${text}`)),
]

const finalMessages = (promptTemplate: string, type: DocumentChainType, results: string[]): ChatMessage[] => [
  systemMessage(
    `${promptTemplate}\n\nPlease generate a comprehensive and well-structured final ${type} based on the provided content.`,
  ),
  ...results.map((result) => userMessage(`provided content: ${result}`)),
]
