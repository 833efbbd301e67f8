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

const PIECE_INTERVAL_MS = 30

/** An answer as it comes from a quick service. */
export function answerWithSample({ request, say, end }: AskedQuestion) {
  const question = JSON.stringify(request.messages.at(-1)?.content)
  const pieces = (/mind ?map|思维导图/i.test(question) ? MIND_MAP : ANSWER).match(/[\s\S]{1,6}/g) ?? []
  const timer = setInterval(() => {
    const piece = pieces.shift()
    if (piece !== undefined) return say(piece)
    clearInterval(timer)
    end()
  }, PIECE_INTERVAL_MS)
}
