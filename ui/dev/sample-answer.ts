/*
 * Plays a fixed answer as a timed stream, so a chat can be tried without a service. The last
 * message picks the course: a refusal, an agent's work followed by the answer, or the answer
 * alone. Every piece goes out through the callbacks of the question, and `end` or `fail` closes
 * it.
 */
import { CodedError } from '../../base/errors/coded-error'
import type { AgentTaskState } from '../../bridge/ai'
import type { AskedQuestion } from './fake-chats'

const ANSWER = `## Caches

A cache keeps *recent* results close. With a hit rate $h$ the mean time is

$$t = h \\cdot t_{cache} + (1 - h) \\cdot t_{disk}$$

| Policy | Drops |
| --- | --- |
| LRU | what was not used for longest |
| FIFO | what came first |

\`\`\`ts
const value = cache.get(key) ?? load(key)
\`\`\`
`

const MIND_MAP = `\`\`\`markdown
# Caches
## Policies
- LRU
- FIFO
## Costs
- Memory
- Stale data
\`\`\``

const REASONING = `The user wants to know about caches. **First** the terms:

- a *hit* is found in the cache
- a *miss* has to be loaded`

const TASKS: Partial<AgentTaskState>[] = [
  { kind: 'todo', name: '1. Find the chapters about caches', summary: 'Chapters 3 and 7' },
  { kind: 'subagent', name: 'document-qa', summary: 'mcp__sivu_docs__doc_read' },
  { kind: 'todo', name: 'Compare the policies with what the paper of 2019 says about them, table by table' },
  { kind: 'subagent', name: 'citation-checker: Check the page numbers' },
  { kind: 'todo', name: 'Write the answer' },
]

const PIECE_INTERVAL_MS = 30
const STEP_MS = 1500

const REFUSAL = new CodedError('keyRefused', {}, { detail: 'Incorrect API key provided: ***' })

/** Streams a sample answer like a fast service. Questions about an "agent" or a "fail" get a matching answer. */
export async function answerWithSample(asked: AskedQuestion) {
  // Serialised so that the tests below can search the content whatever its shape.
  const question = JSON.stringify(asked.request.messages.at(-1)?.content)
  // Tested first, so a question with both words fails before any work is shown.
  if (/fail/i.test(question)) return asked.fail(REFUSAL)
  if (/agent/i.test(question)) await workLikeAnAgent(asked)
  const answer = /mind ?map|思维导图/i.test(question) ? MIND_MAP : ANSWER
  // Pieces of up to 6 characters, line breaks included, which a dot would not match. One every 30
  // ms makes about 200 characters a second.
  for (const piece of answer.match(/[\s\S]{1,6}/g) ?? []) {
    asked.say(piece)
    await wait(PIECE_INTERVAL_MS)
  }
  asked.end()
}

async function workLikeAnAgent({ think, work }: AskedQuestion) {
  for (const piece of REASONING.match(/[\s\S]{1,6}/g) ?? []) {
    think(piece)
    await wait(PIECE_INTERVAL_MS)
  }
  // Each round sends the whole list again under the same ids. When `current` is 2, tasks 0 and 1
  // are completed, 2 is running, 3 and 4 are pending. The five rounds take 7.5 seconds.
  for (const current of TASKS.keys()) {
    const statusOf = (index: number) =>
      index < current ? 'completed' : index === current ? 'running' : 'pending'
    work(...TASKS.map((task, index) => ({ ...task, id: `${index}`, status: statusOf(index) }) as const))
    await wait(STEP_MS)
  }
}

const wait = (time: number) => new Promise((resolve) => setTimeout(resolve, time))
