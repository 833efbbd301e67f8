import type { CallOptions, ChainModel, ChainRequest } from '../chains/chain-model'

/** A model for tests of the chains. It records its calls and streams its replies character by character. */
export class ScriptedModel implements ChainModel {
  readonly requests: ChainRequest[] = []
  questionClass = 'false'

  /** `reply` is called with the number of the call, counted from 1. */
  constructor(
    private readonly reply: (call: number) => string | Promise<string> = (call) => `answer ${call}`,
  ) {}

  /** Returns the texts of all messages for each call. */
  get calls(): string[][] {
    return this.requests.map(({ messages }) => messages.map(({ content }) => content))
  }

  getMaxTokens = () => 1000
  getMaxOutputTokens = () => 500
  checkIsSummary = async () => this.questionClass
  ask = (messages: ChainRequest['messages']) => this.complete({ model: 'm', messages, temperature: 0 }, {})

  async complete(request: ChainRequest, { onChunk }: CallOptions): Promise<string> {
    const text = await this.reply(this.requests.push(request))
    for (const character of text) onChunk?.(character)
    return text
  }
}

/** Returns a text that counts as `count` tokens. */
export const words = (count: number, word = 'word'): string => Array(count).fill(word).join(' ')
