/*
 * Connects the sending and the receiving side of the frame sequence without a network. Both ways
 * collect what is sent until a test delivers it, so either can be made to arrive first.
 */
import { expect, test } from 'vitest'
import type { Frame } from '../../../bridge/wire/encoding'
import { SentFrames } from '../../../bridge/wire/sent-frames'
import { ReceivedFrames } from './received-frames'

/** Each way delivers its frames in order, but either can be the faster one. */
function connect() {
  const taken: (string | Uint8Array)[] = []
  const received = new ReceivedFrames((frame) => taken.push(frame))
  const onSocket: Frame[] = []
  const unloadTexts: string[] = []
  const sent = new SentFrames(
    (frame) => onSocket.push(frame),
    (text) => unloadTexts.push(text),
  )
  const deliver = {
    socket() {
      for (const frame of onSocket.splice(0)) received.receiveFromSocket(frame)
    },
    unloadMessages() {
      for (const text of unloadTexts.splice(0)) received.receiveUnloadMessage(text)
    },
  }
  return { sent, received, taken, deliver }
}

/**
 * Has 30,003 UTF-16 units but 50,003 bytes in UTF-8, so a split by the wrong measure, or within an
 * emoji, would show.
 */
const long = `[${'"中😀",'.repeat(5000)}0]`
const bytes = new Uint8Array(25_000).map((_, index) => index)

test.each([
  ['socket', 'unloadMessages'],
  ['unloadMessages', 'socket'],
] as const)(
  'frames of a page that begins to unload and stays arrive once and in order, the %s first',
  (first, second) => {
    const { sent, received, taken, deliver } = connect()
    sent.send('[1]')
    deliver.socket()
    // Reports one frame as received, so the sender knows that `[2]` is the first still
    // unconfirmed.
    sent.ack(received.count)
    sent.send('[2]')
    sent.beginUnload()
    for (const frame of [long, bytes, '[3]']) sent.send(frame)
    sent.cancelUnload()
    sent.send('[4]')
    deliver[first]()
    // A frame that comes a second time has a place below the count and is dropped.
    deliver[second]()
    expect(taken).toEqual(['[1]', '[2]', long, bytes, '[3]', '[4]'])
  },
)
