import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, test } from 'vitest'
import { temporaryLibrary } from '../testing/fixtures'
import { Thread } from './thread'

const place = temporaryLibrary()

test('what brings a thread down fails the questions that wait, and the next one is answered', async () => {
  const script = join(place.root, 'thread.mjs')
  writeFileSync(
    script,
    `import { parentPort } from 'node:worker_threads'
    parentPort.on('message', ({ id, text }) => {
      if (text === 'crash') setTimeout(() => { throw new Error('Crashed') })
      else if (text !== 'never') parentPort.postMessage({ id, result: text })
    })`,
  )
  const thread = new Thread(pathToFileURL(script))
  const questions = ['never', 'crash'].map((text) => thread.ask({ text }))
  for (const question of questions) await expect(question).rejects.toThrow('Crashed')
  expect(await thread.ask({ text: 'again' })).toBe('again')
})
