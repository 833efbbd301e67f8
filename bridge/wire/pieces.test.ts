/*
 * Sends messages through an `Outbox` or straight through `packInPieces`, and decodes and joins the
 * frames as a host would, to check what arrives, in which order and in how many frames. `receiver`
 * takes each frame within the call that sends it. So what `post` sends at once shows without
 * waiting, while the queued rest needs turns of `pause`, which `until` provides.
 */
import { expect, test } from 'vitest'
import { Decoder, type Frame } from './encoding'
import type { HostMessage, PageMessage } from './messages'
import { Outbox } from './outbox'
import { hasLongList, PieceJoiner, packInPieces, pause } from './pieces'

const request = (id: number, ...args: unknown[]): PageMessage => ({ kind: 'request', id, name: 'save', args })
/**
 * Numbers and dates don't count as text, so lists of these records are divided by count alone, at
 * 50 a piece.
 */
const records = (count: number) => Array.from({ length: count }, (_, id) => ({ id, at: new Date(id) }))

function receiver() {
  const received: PageMessage[] = []
  const joiner = new PieceJoiner<PageMessage>((message) => received.push(message))
  const decoder = new Decoder((message) => joiner.take(message))
  const frames: Frame[] = []
  const way = {
    hasRoom: true,
    send(frame: Frame) {
      frames.push(frame)
      decoder.take(frame)
    },
  }
  return { received, frames, way }
}

/**
 * Gives up after 1000 turns without throwing, so a missing message shows in the `expect` that
 * follows.
 */
async function until(isTrue: () => boolean) {
  for (let turn = 0; turn < 1000 && !isTrue(); turn++) await pause()
}

test('long lists arrive whole, in the order of sending, whatever changes meanwhile', async () => {
  const { received, frames, way } = receiver()
  const outbox = new Outbox(() => {})
  const short = { name: 'before' }
  outbox.post(request(1, records(1700), 'x', records(600)))
  outbox.connect(way)
  // This has to wait behind the long list, but it is encoded within `post`, so the new name comes
  // too late.
  outbox.post(request(2, short))
  short.name = 'after'
  expect(received).toEqual([])

  await until(() => received.length === 2)
  expect(received).toEqual([request(1, records(1700), 'x', records(600)), request(2, { name: 'before' })])
  // 1700 records make 34 pieces and 600 make 12. Each request adds one frame for the message
  // itself.
  expect(frames.length).toBe(34 + 12 + 2)
})

test.each<[string, PageMessage | HostMessage]>([
  ['a request', request(1, 'x', { marks: records(1200), missing: undefined, name: 'x' }, { marks: [] })],
  ['an answer', { kind: 'answer', id: 1, answer: { marks: records(1200), missing: undefined, name: 'x' } }],
])('long lists inside the records of %s travel in pieces too', (_, message) => {
  expect(hasLongList(message)).toBe(true)
  const received: unknown[] = []
  const joiner = new PieceJoiner((joined) => received.push(joined))
  const decoder = new Decoder((part) => joiner.take(part))
  const frames = [...packInPieces(message)].flat()
  for (const frame of frames) decoder.take(frame)
  expect(received).toEqual([message])
  expect(frames.length).toBe(24 + 1)
})

test('a few items with much text travel in small pieces, and may change at once', async () => {
  const { received, frames, way } = receiver()
  const outbox = new Outbox(() => {})
  outbox.connect(way)
  const makeChats = () => [
    { name: 'short', messages: [{ text: 'x' }], marks: new Uint8Array([1]) },
    { name: 'long', messages: records(300).map((record) => ({ ...record, text: 'é'.repeat(1000) })) },
  ]
  const chats = makeChats()
  // Two chats are too few for a long list, but 300 texts of 1000 characters exceed the limit of
  // 131,072. The messages are divided after every 33rd, where the count passes 32,768, and all
  // pieces are encoded before `post` returns.
  outbox.post(request(1, 'list', chats))
  for (const { messages } of chats) messages.length = 0
  outbox.post(request(2))
  await until(() => received.length === 2)
  expect(received).toEqual([request(1, 'list', makeChats()), request(2)])
  expect(Math.max(...frames.map((frame) => frame.length))).toBeLessThan(50_000)
})

test('items of a long list can be replaced by equal ones, for one request only', () => {
  const known = records(600)
  const received: PageMessage[] = []
  const share = (item: unknown) => known[(item as { id: number }).id]
  const joiner = new PieceJoiner<PageMessage>((message) => received.push(message), new Map([['save', share]]))
  const decoder = new Decoder((part) => joiner.take(part))
  const messages: PageMessage[] = [request(1, records(600)), { ...request(2, records(600)), name: 'other' }]
  for (const frame of messages.flatMap((message) => [...packInPieces(message)].flat())) decoder.take(frame)
  expect(received).toEqual(messages)
  const items = received.map((message) => message.kind === 'request' && (message.args[0] as unknown[])[7])
  // Both lists equal the known one, so only identity shows that `share` ran for `save` and not for
  // `other`.
  expect(items.map((item) => item === known[7])).toEqual([true, false])
})

test('a page that goes away says everything at once', () => {
  const { received, way } = receiver()
  const outbox = new Outbox(() => {})
  outbox.connect(way)
  outbox.post(request(1, records(5000)))
  outbox.flush()
  outbox.post(request(2))
  // Nothing is awaited before this check. `post` sent the first of 100 pieces, and `flush` the
  // other 99 and the message in the same task.
  expect(received.map((message) => message.kind === 'request' && message.id)).toEqual([1, 2])
})

/**
 * The array drops fractions and wraps at 256, so byte 7 is 1 and byte 1792 is 0 again.
 */
const megabytes = (count: number) => new Uint8Array(count * 1e6).map((_, index) => index / 7)
const isSame = (received: unknown, sent: Uint8Array) => Buffer.compare(received as Uint8Array, sent) === 0

test('many bytes go out in small frames, as long as there is room, and all that comes later behind them', async () => {
  const { received, frames, way } = receiver()
  const outbox = new Outbox(() => {})
  outbox.connect(way)
  const [first, second] = [megabytes(3), megabytes(2).subarray(5)]
  outbox.post(request(1, { data: first, name: 'x' }, new Uint8Array(), second))
  outbox.post(request(2))
  // One frame has gone out by now, and the loop in `drain` ends when it next looks at `hasRoom`.
  // Nothing watches for new room, so `drain` must be called again below.
  way.hasRoom = false
  for (let turn = 0; turn < 20; turn++) await pause()
  expect(frames.length).toBe(1)

  way.hasRoom = true
  outbox.drain()
  await until(() => received.length === 2)
  const [whole, next] = received
  const [record, empty, part] = (whole as { args: unknown[] }).args
  expect(isSame((record as { data: unknown }).data, first)).toBe(true)
  expect(isSame(part, second)).toBe(true)
  expect(empty).toEqual(new Uint8Array())
  expect(next).toEqual(request(2))
  expect(Math.max(...frames.map((frame) => frame.length))).toBeLessThan(300_000)
})

test('bytes that are taken away half-way are refused, and the next message arrives whole', async () => {
  const { received, way } = receiver()
  const refused: PageMessage[] = []
  const outbox = new Outbox((message) => refused.push(message))
  outbox.connect(way)
  const bytes = megabytes(3)
  const lost = request(1, bytes)
  outbox.post(lost)
  await pause()
  // The transfer leaves `bytes` with length zero. Many bytes are queued without a copy, so the
  // next frame is empty, which makes the outbox abort the message and report it.
  structuredClone(bytes, { transfer: [bytes.buffer] })
  outbox.post(request(2, new Uint8Array([1, 2])))
  await until(() => received.length > 0)
  expect(refused).toEqual([lost])
  expect(received).toEqual([request(2, new Uint8Array([1, 2]))])
})

test('what a lost connection had not sent is gone, and the next one starts afresh', async () => {
  const { received, way } = receiver()
  const outbox = new Outbox(() => {})
  outbox.connect(way)
  outbox.post(request(1, records(5000)))
  outbox.disconnect()
  outbox.connect(way)
  outbox.post(request(2))
  // The loop of the first connection is still paused. This gives it a turn, in which it finds an
  // empty queue.
  await pause()
  expect(received).toEqual([request(2)])
})

test('a long list with something that cannot be sent is refused, and the next message goes out', async () => {
  const { received, way } = receiver()
  const refused: string[] = []
  const outbox = new Outbox((_, error) => refused.push(error.message))
  outbox.connect(way)
  // The function is alone in the 19th piece. Encoding it fails while the queue is sent, so the
  // error goes to the callback instead of being thrown by `post`.
  outbox.post(request(1, [...records(900), () => 1]))
  outbox.post(request(2))
  await until(() => received.length > 0)
  expect(refused).toEqual(['A function cannot cross the bridge'])
  expect(received).toEqual([request(2)])
})
