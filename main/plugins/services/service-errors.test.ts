/*
 * Pins down how failures of AI services become coded errors. `refusalOf` judges a status together
 * with the body, `errorInAnswer` finds an error inside a payload, and `toServiceError` then adds
 * the service's id and masks its key. The tests check the code that selects the message as well as
 * the detail quoted from the service.
 */
import { expect, test } from 'vitest'
import { CodedError, reasonOf } from '../../../base/errors/coded-error'
import { errorInAnswer, refusalOf, toServiceError } from './service-errors'

// The status alone doesn't settle the code. A 413 is `requestTooLarge` with a plain HTML page but
// `requestTooLong` when the body speaks of tokens, and a 429 is `quotaUsedUp` only for
// `insufficient_quota`, not for a limit per minute. An HTML page contributes its title with
// entities decoded, or no detail if it has none.
test.each([
  [401, '{"error":{"message":"No such key"}}', 'keyRefused', 'No such key'],
  [403, '{"code":30001,"message":"Sorry"}', 'balanceTooLow', 'Sorry'],
  [404, '[{"error":{"code":404,"message":"No such model"}}]', 'serviceRefused', 'No such model'],
  [422, '{"detail":[{"loc":["body"],"msg":"Field required"}]}', 'serviceRefused', 'Field required'],
  [
    400,
    '{"error":{"code":"context_length_exceeded"}}',
    'requestTooLong',
    expect.stringContaining('exceeded'),
  ],
  [
    413,
    '<html><title>413 Request Entity Too Large</title>',
    'requestTooLarge',
    '413 Request Entity Too Large',
  ],
  [413, 'Request too large: tokens per minute: 6000', 'requestTooLong', expect.any(String)],
  [429, '{"error":{"code":"insufficient_quota","message":"Pay"}}', 'quotaUsedUp', 'Pay'],
  [429, 'Quota exceeded for requests per minute', 'serviceRefused', 'Quota exceeded for requests per minute'],
  [529, 'Busy', 'serviceOverloaded', undefined],
  [503, '{"error":{"message":"The model is overloaded"}}', 'serviceOverloaded', undefined],
  [429, 'slow\ndown', 'serviceRefused', 'slow\ndown'],
  [429, 'Your rate exceeds the limit', 'serviceRefused', 'Your rate exceeds the limit'],
  [502, '<html><head><title>502 Bad &amp; Gone</title></head><body>nginx', 'serviceFailed', '502 Bad & Gone'],
  [500, `<html>${'x'.repeat(50_000)}</html>`, 'serviceFailed', undefined],
])('a refusal with %i and %j is told in the words of the service', (status, answer, code, detail) => {
  const error = refusalOf({ status }, answer)
  // The message keeps the whole answer, even the page of 50,000 characters; only `detail` is
  // shortened.
  expect(error.message).toBe(`Provider request failed (${status}): ${answer}`)
  expect([error.code, error.detail]).toEqual([code, detail])
})

test.each([
  'Range of input length should be [1, 30720]',
  'length of prompt_tokens (29514) must be less than max_seq_len (8192)',
  'Prompt 超长',
  'Invalid request: Your request exceeded model token limit: 8192',
])('"%s" means that the request is too long, also with status 200', (message) => {
  const { code } = refusalOf({ status: 400 }, JSON.stringify({ error: { message } }))
  expect(code).toBe('requestTooLong')
  // The same words must be recognised nested under `error` and flat beside a `code`, where the
  // text is called `msg`.
  for (const payload of [{ error: { message } }, { code: 400, msg: message }])
    expect(reasonOf(errorInAnswer(payload))).toEqual({ code: 'requestTooLong', values: {}, detail: message })
})

test('a piece of an answer about a context window is no refusal', () => {
  // The telling words stand inside `choices`, which is the model's own output. Searching the whole
  // payload for them would turn a normal answer into an error.
  const choices = [{ delta: { reasoning_content: 'The context window is' } }]
  expect(errorInAnswer({ code: 0, message: 'Success', choices })).toBeUndefined()
})

// With the key `k`, only the separate letter is masked; the same letter in "key" and "known"
// stays.
test.each([
  ['sk-123456', 'Bad key sk-123456', 'Bad key ***'],
  // A key for a local server is often a placeholder like this one.
  ['k', 'The key k is not known', 'The key *** is not known'],
])('a refusal names the service, and never its key "%s"', (apiKey, words, shown) => {
  const error = toServiceError(refusalOf({ status: 401, retryAfter: '5' }, words), { id: 'mine', apiKey })
  expect(error).toMatchObject({ status: 401, retryAfter: '5' })
  expect(reasonOf(error)).toEqual({ code: 'keyRefused', values: { serviceId: 'mine' }, detail: shown })
  // The message quotes the raw answer, so the key has to be masked there as well as in `detail`.
  expect((error as Error).message).toBe(`Provider request failed (401): ${shown}`)
})

test('a short key leaves our own words whole', () => {
  // "broke" contains the letter `k`, yet the text must come through unchanged while the service's
  // id is still added.
  const error = toServiceError(new CodedError('answerBrokenOff', {}), { id: 'mine', apiKey: 'k' })
  expect(error).toMatchObject({ message: 'The connection broke', values: { serviceId: 'mine' } })
})
