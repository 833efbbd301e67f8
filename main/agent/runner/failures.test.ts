/*
 * Feeds failed results to `errorOfFailedResult` and checks the reason's code, and that no terminal
 * advice is left in the message.
 */
import { expect, test } from 'vitest'
import { reasonOf } from '../../../base/errors/coded-error'
import { errorOfFailedResult } from './failures'

// Rows without a status are told apart by their wording alone.
test.each([
  ['Not logged in · Please run /login', undefined, 'keyRefused'],
  ['API Error: 401 {"error":{"message":"Bad key"}}', 401, 'keyRefused'],
  ["The model can't be found. Run --model to pick another one.", 404, 'agentFormatMissing'],
  ['API Error: terminated', undefined, 'answerBrokenOff'],
  ['API Error: Unable to connect (ECONNREFUSED)', undefined, 'connectionFailed'],
  ['API Error: Unable to connect to API: SSL error', undefined, 'connectionFailed'],
  ['API Error: Stream ended without receiving any events', undefined, 'answerMissing'],
  ['API Error: {"type":"error","error":{"message":"prompt is too long"}}', undefined, 'requestTooLong'],
])('"%s" is told in words of our own', (result, api_error_status, code) => {
  const error = errorOfFailedResult({ result, api_error_status })
  expect(reasonOf(error)?.code).toBe(code)
  // The first and third inputs contain these words, so the check proves that they are dropped.
  expect(error.message).not.toMatch(/\/login|--model/)
})
