/*
 * Compares the masked copy of one mixed record with the expected result.
 */
import { expect, test } from 'vitest'
import { redactSecrets } from './redact'

test('every text under a secret key is masked, however deep, and nothing else changes', () => {
  // Empty texts stay empty, and numbers stay although their keys contain "token". The first
  // address has an @ in its password, the second only in its path.
  const record = {
    apiKey: 'sk-1',
    api_key: 'sk-2',
    'X-Api-Key': ['sk-3', ''],
    list: [{ accessToken: '', Authorization: { scheme: 'Bearer', value: 'x' }, name: 'a' }],
    usage: { tokens: { prompt: 5 }, maxTokens: 6 },
    urls: ['https://ann:p@ss@dav.example/a@b', 'https://dav.example/a@b'],
  }
  expect(redactSecrets(record)).toEqual({
    apiKey: '***',
    api_key: '***',
    'X-Api-Key': ['***', ''],
    list: [{ accessToken: '', Authorization: { scheme: '***', value: '***' }, name: 'a' }],
    usage: { tokens: { prompt: 5 }, maxTokens: 6 },
    urls: ['https://***@dav.example/a@b', 'https://dav.example/a@b'],
  })
  expect(redactSecrets(undefined)).toBeUndefined()
})
