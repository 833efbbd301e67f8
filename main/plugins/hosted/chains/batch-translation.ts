// Translates many short texts with one model call for each batch. The texts are numbered in the prompt, and the reply
// is read line by line as "<index>|text".
import type { JobLimit } from '../../../../base/job-limit'
import type { ModelLimits } from '../../../../base/plugin/chat'
import { TRANSLATOR_PROMPT, translationRequestText } from '../prompts/translation'
import {
  type ChainModel,
  DEFAULT_TEMPERATURE,
  systemMessage,
  throwIfCancelled,
  userMessage,
} from './chain-model'
import { countTokens, groupByTokens, INPUT_SHARE, truncateTextToTokenLimit } from './tokens'

export interface TranslationLineProgress {
  /** The position of the input in the whole request. */
  index: number
  text: string
  /** True when all inputs of the whole request have been translated. */
  isComplete: boolean
}

export interface TranslationRequest {
  inputs: { text: string }[]
  targetLanguage: string
  modelName?: string
  /** Replaces the built-in system prompt. */
  prompt?: string
  signalId?: string
  config?: ModelLimits
  onChunk?: (line: TranslationLineProgress) => void
}

type Batch = { index: number; text: string }[]

const MISSING_INPUT = 'Inputs and targetLanguage are required'

/** Runs one translation request. */
export class BatchTranslation {
  /** The translations by their position in the whole request. */
  readonly #translations = new Map<number, string>()

  constructor(
    private readonly model: ChainModel,
    private readonly request: TranslationRequest,
    private readonly signal: AbortSignal,
  ) {}

  /**
   * Returns one output for each input; what the model leaves out stays source text. A cancel during the last batch
   * gives an empty list, an earlier one throws.
   */
  async run(queue: JobLimit): Promise<{ text: string }[]> {
    const { inputs } = this.request
    if (!Array.isArray(inputs)) throw new Error(MISSING_INPUT)
    for (const batch of this.#splitIntoBatches()) {
      throwIfCancelled(this.signal)
      await queue.run(() => this.#makeTranslationRequest(batch))
    }
    if (this.signal.aborted) return []
    return inputs.map(({ text }, index) => ({ text: this.#translations.get(index) || text }))
  }

  #splitIntoBatches(): Batch[] {
    const { inputs, modelName = '', config } = this.request
    const modelTokens = this.model.getMaxTokens(modelName)
    const budget = Math.floor((config?.maxTokens ?? modelTokens) * INPUT_SHARE)
    const fitted = inputs.map(({ text }, index) => ({
      index,
      text: countTokens(text) > budget ? truncateTextToTokenLimit(text, modelTokens) : text,
    }))
    return groupByTokens(fitted, budget)
  }

  async #makeTranslationRequest(batch: Batch) {
    const { model, signal } = this
    const { targetLanguage, modelName = '', prompt, config, onChunk } = this.request
    throwIfCancelled(signal)
    if (!targetLanguage) throw new Error(MISSING_INPUT)
    const call = {
      model: modelName,
      messages: [
        systemMessage(prompt || TRANSLATOR_PROMPT),
        userMessage(translationRequestText(batch, targetLanguage)),
      ],
      temperature: DEFAULT_TEMPERATURE,
      // By default Gemini would stop after 8000 tokens, which is a tenth of a full batch.
      max_output_tokens: config?.maxOutputTokens ?? model.getMaxOutputTokens(modelName),
    }
    let unfinishedLine = ''
    const read = (piece: string) => {
      const lines = (unfinishedLine + piece).split('\n')
      unfinishedLine = lines.pop() ?? ''
      for (const line of lines) this.#takeLine(line, batch)
    }
    try {
      const reply = await model.complete(call, { signal, onChunk: onChunk && read })
      read(onChunk ? '\n' : `${reply}\n`)
    } catch (error) {
      if (!signal.aborted) throw error
    }
  }

  #takeLine(line: string, batch: Batch) {
    throwIfCancelled(this.signal)
    const [, position, rest = ''] = /<(\d+)>\|(.*)/s.exec(line) ?? []
    const input = batch[Number(position)]
    if (!input) return
    const text = rest.trim()
    this.#translations.set(input.index, text)
    const isComplete = this.#translations.size === this.request.inputs.length
    this.request.onChunk?.({ index: input.index, text, isComplete })
  }
}
