import { expect, test } from 'vitest'
import { Decoder, type Frame } from './encoding'
import type { PageMessage } from './messages'
import { Outbox } from './outbox'
import { PieceJoiner, pause } from './pieces'

const request = (id: number, ...args: unknown[]): PageMessage => ({ kind: 'request', id, name: 'save', args })
const records = (count: number) => Array.from({ length: count }, (_, id) => ({ id, at: new Date(id) }))

function receiver() {
  const received: PageMessage[] = []
  const joiner = new PieceJoiner<PageMessage>((message) => received.push(message))
  const decoder = new Decoder((message) => joiner.take(message))
  const frames: Frame[] = []
  const take = (frame: Frame) => {
    frames.push(frame)
    decoder.take(frame)
  }
  return { received, frames, take }
}

async function until(isTrue: () => boolean) {
  for (let turn = 0; turn < 1000 && !isTrue(); turn++) await pause()
}

test('long lists arrive whole, in the order of sending, whatever changes meanwhile', async () => {
  const { received, frames, take } = receiver()
  const outbox = new Outbox(() => {})
  const short = { name: 'before' }
  outbox.post(request(1, records(1700), 'x', records(600)))
  outbox.connect(take)
  outbox.post(request(2, short))
  short.name = 'after'
  expect(received).toEqual([])

  await until(() => received.length === 2)
  expect(received).toEqual([request(1, records(1700), 'x', records(600)), request(2, { name: 'before' })])
  expect(frames.length).toBe(34 + 12 + 2)
})

test('a page that goes away says everything at once', () => {
  const { received, take } = receiver()
  const outbox = new Outbox(() => {})
  outbox.connect(take)
  outbox.post(request(1, records(5000)))
  outbox.hurry()
  outbox.post(request(2))
  expect(received.map((message) => message.kind === 'request' && message.id)).toEqual([1, 2])
})

test('what a lost connection had not sent is gone, and the next one starts afresh', async () => {
  const { received, take } = receiver()
  const outbox = new Outbox(() => {})
  outbox.connect(take)
  outbox.post(request(1, records(5000)))
  outbox.disconnect()
  outbox.connect(take)
  outbox.post(request(2))
  await pause()
  expect(received).toEqual([request(2)])
})

test('a long list with something that cannot be sent is refused, and the next message goes out', async () => {
  const { received, take } = receiver()
  const refused: string[] = []
  const outbox = new Outbox((_, error) => refused.push(error.message))
  outbox.connect(take)
  outbox.post(request(1, [...records(900), () => 1]))
  outbox.post(request(2))
  await until(() => received.length > 0)
  expect(refused).toEqual(['A function cannot cross the bridge'])
  expect(received).toEqual([request(2)])
})
