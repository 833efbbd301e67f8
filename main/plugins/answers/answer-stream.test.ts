/*
 * Runs the same cases against both wire forms, each with a function that builds its payload, and
 * compares the pieces or the error that `readAnswer` yields.
 */
import { Readable } from 'node:stream'
import { describe, expect, test } from 'vitest'
import { chatCompletionText, geminiText, readAnswer } from '.'

describe.each([
  {
    name: 'chat completions',
    form: chatCompletionText,
    payload: (content: string) => ({ choices: [{ delta: { content } }] }),
  },
  {
    name: 'Gemini',
    form: geminiText,
    payload: (text: string) => ({ candidates: [{ content: { parts: [{ text }] } }] }),
  },
])('$name', ({ form, payload }) => {
  const json = (text: string) => JSON.stringify(payload(text))

  /** Delivers the body byte by byte, so that every line and every character is cut. */
  async function read(body: string) {
    // For example, "世" takes three bytes in UTF-8 and so arrives in three chunks, which the
    // decoder must put together again.
    const bytes = [...Buffer.from(body)].map((byte) => Uint8Array.of(byte))
    const pieces: string[] = []
    for await (const piece of readAnswer(Readable.from(bytes), form)) pieces.push(piece)
    return pieces
  }

  // Broken JSON and other lines are skipped once an event is found. The whole reply is indented
  // over several lines, so it can only be read after they are joined.
  test.each([
    ['noise', `: ping\r\nid: 1\ndata: {broken\ndata: ${json('世界')}\r\n\r\ndata:[DONE]\n`, ['世界']],
    ['a last event without line feed', `data: ${json('a')}\ndata: ${json('b')}`, ['a', 'b']],
    ['a last event without prefix', `data: ${json('a')}\n,${json('b')}]`, ['a', 'b']],
    ['a whole reply', JSON.stringify(payload('a'), null, 2), ['a']],
    ['a whole reply without words', json(''), []],
    ['a stream without words', 'data: [DONE]\n\n', []],
  ])('reads %s', async (_, body, pieces) => {
    expect(await read(body)).toEqual(pieces)
  })

  // In the "overloaded" case a piece has already been delivered when the error arrives, and
  // reading must still fail.
  test.each([
    ['{}', 'The service sent no answer'],
    ['', 'The service sent no answer'],
    ['<html>\ndata: none\n<style>a {}</style>', 'a web page instead of an answer'],
    [`data: ${json('a')}\ndata: {"error":{"message":"overloaded"}}`, 'overloaded'],
    ['data: {"error":{"message":"Prompt 超长"}}', 'The request is too long for the model: Prompt 超长'],
  ])('fails for %j', async (body, message) => {
    await expect(read(body)).rejects.toThrow(message)
  })
})
