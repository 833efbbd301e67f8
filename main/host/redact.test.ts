/*
 * Pins down which values are masked for the log and which must come back unchanged.
 */
import { expect, test } from 'vitest'
import { redactSecrets } from './redact'

test('texts under secret keys are masked, and nothing else changes', () => {
  const record = {
    apiKey: 'sk-1',
    list: [{ accessToken: '', Authorization: 'Bearer x', name: 'a' }],
    tokens: { password: 'kept as it is' },
    maxTokens: 5,
  }
  // `tokens` and `maxTokens` match the key pattern too, but only texts are masked.
  expect(redactSecrets(record)).toEqual({
    apiKey: '***',
    list: [{ accessToken: '', Authorization: '***', name: 'a' }],
    tokens: { password: 'kept as it is' },
    maxTokens: 5,
  })
  expect(redactSecrets(undefined)).toBeUndefined()
})
