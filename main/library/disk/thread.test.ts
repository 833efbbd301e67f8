/*
 * Runs `Thread` against a real worker whose script is written to disk for each thread. The script
 * echoes a text, stays silent on "never" and throws on "crash", so a test chooses by the text how
 * a question ends.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, test } from 'vitest'
import { temporaryLibrary } from '../testing/fixtures'
import { Thread } from './thread'

const place = temporaryLibrary()

const echo = `import { parentPort } from 'node:worker_threads'
parentPort.on('message', ({ id, text }) => {
  if (text === 'crash') setTimeout(() => { throw new Error('Crashed') })
  else if (text !== 'never') parentPort.postMessage({ id, result: text })
})`

function startEcho(): Thread {
  const script = join(place.root, 'thread.mjs')
  writeFileSync(script, echo)
  return new Thread(pathToFileURL(script))
}

test('what brings a thread down fails the questions that wait, and the next one is answered', async () => {
  const thread = startEcho()
  // "never" gets no reply, so only the crash that follows it can settle that question.
  const questions = ['never', 'crash'].map((text) => thread.ask({ text }))
  for (const question of questions) await expect(question).rejects.toThrow('Crashed')
  expect(await thread.ask({ text: 'again' })).toBe('again')
})

test('questions that follow on quick answers let the process do other things between them', async () => {
  const thread = startEcho()
  await thread.ask({ text: 'start' })
  let turns = 0
  const counter = setInterval(() => turns++)
  const askOften = async () => {
    for (let question = 0; question < 50; question++) {
      await thread.ask({ text: 'quick' })
      // Blocks for 2 ms after each answer, so that replies to the other two callers pile up.
      // Without the `setImmediate` in `#receive` they could follow each other with no timer in
      // between.
      for (const end = performance.now() + 2; performance.now() < end; );
    }
  }
  await Promise.all([askOften(), askOften(), askOften()])
  clearInterval(counter)
  expect(turns).toBeGreaterThan(20)
})
