// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { describeFailure } from './failure'

const refused = (status: number, body: string) => `Provider request failed (${status}): ${body}`

// Each row holds the raw message, the expected ending and whether the settings are to blame. The
// two HTML rows differ in the title: with one, it becomes the explanation; without one, the page
// is replaced by a fixed phrase.
test.each([
  [refused(401, '{"error":{"message":"No such key: ***"}}'), '(401): No such key: ***', true],
  [refused(404, '[{"error":{"code":404,"message":"No such model"}}]'), '(404): No such model', true],
  [refused(422, '{"detail":[{"loc":["body"],"msg":"Field required"}]}'), '(422): Field required', false],
  [refused(400, '{"error":"bad request"}'), '(400): bad request', false],
  [refused(429, 'slow\ndown'), '(429): slow\ndown', false],
  [
    refused(502, '<html><head><title>502 Bad Gateway</title></head><body>nginx'),
    '(502): 502 Bad Gateway',
    false,
  ],
  [refused(500, `<html>${'x'.repeat(50_000)}</html>`), '(500): no details given', false],
  ['connect ECONNREFUSED 127.0.0.1:9', '(connect ECONNREFUSED 127.0.0.1:9)', true],
  ['quota used up', 'quota used up', false],
  ['', 'No response from the AI', false],
])('%s', (message, ending, isAboutSettings) => {
  const failure = describeFailure(new Error(message), 'service')
  // Only the end is compared, so the words before the status may change freely. For `(400): bad
  // request` these are the last 18 characters.
  expect(failure.text.slice(-ending.length)).toBe(ending)
  expect(failure.isAboutSettings).toBe(isAboutSettings)
})

test('long explanations are cut', () => {
  // The bound covers the whole text, including the words before the explanation.
  expect(describeFailure(new Error(refused(400, 'x'.repeat(9000))), 'service').text.length).toBeLessThan(400)
})
