// Writes a long chat into the user data.
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { writeLibrary } from '../../pdf-library'

/**
 * `name` is what the list of chats is searched for, and `ending` shows that the text of an answer
 * has arrived on the screen.
 */
export const LONG_CHAT = { name: 'Caches', ending: 'The end of all answers.' }
const ANSWERS = 200
const ANSWER_LENGTH = 3000

export function writeLongChat(userData: string) {
  // Comes first, since the chats are written into the folder of the library.
  writeLibrary(userData, [])
  const time = new Date().toISOString()
  // Yields 200 pairs, flattened into 400 messages in which each question precedes its answer.
  const chatMessages = Array.from({ length: ANSWERS }, (_, index) => [
    { role: 'user', content: `What about cache ${index}?`, messageId: `question${index}`, timestamp: time },
    { role: 'assistant', content: answer(index), messageId: `answer${index}`, timestamp: time },
  ]).flat()
  const chat = { chatId: 'long', name: LONG_CHAT.name, updateTime: time, contexts: [], chatMessages }
  writeFileSync(join(userData, 'Sivu.library/conversations.json'), JSON.stringify([chat]))
}

function answer(index: number): string {
  const section = (_: unknown, part: number) => `## Section ${index}.${part}

The **cache** keeps $x_{${part}}^2$ entries of the ${index} that were asked for, and the others wait.

$$\\int_0^${part} e^{-x}dx$$

- one that was read
- one that was written

\`\`\`js
let size${part} = ${index}
\`\`\`
`
  const text = Array.from({ length: 20 }, section).join('\n')
  // Cuts before the first heading at or after character 2,800, so no formula or code block is torn
  // apart and the ending becomes a paragraph of its own.
  return `${text.slice(0, text.indexOf('## ', ANSWER_LENGTH - 200))}${LONG_CHAT.ending}`
}
