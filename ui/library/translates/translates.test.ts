/*
 * Checks that overlapping writes to one document are stored in turn, and that keys are split
 * correctly although ids may contain "-". The store tests start several calls without waiting in
 * between, then compare what listeners received with the `parts` of a fake library. The parser
 * tests need no store and call `parseTranslateKey` directly.
 */
import { expect, test, vi } from 'vitest'
import { fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'
import { parseTranslateKey } from './translate-keys'
import { TranslatesStore } from './translates-store'

test('overlapping changes are all stored in the workspace of their document, also after one has failed', async () => {
  const { answers, parts } = new FakeLibrary('current', 'other')
  // The store only registers its `flush` with the session, so a stub is enough.
  const store = new TranslatesStore(fakeHost(answers).host, { register: () => () => {} })
  const document = { path: '/a.pdf', workspaceId: 'other' }
  parts.set('other/a.pdf:translates', [['old', 1]])
  const listener = vi.fn()
  store.onChange(document, listener)
  // The first change stores `old` and `new`. The second throws while editing, before anything is
  // saved, and the third reads both entries again and deletes `old`. `allSettled` is needed
  // because the second promise rejects.
  await Promise.allSettled([
    store.change(document, (translates) => translates.set('new', 2), [{ fileName: 'cues', contents: [3] }]),
    store.change(document, () => JSON.parse('{')),
    store.change(document, (translates) => translates.delete('old')),
  ])
  expect(Object.fromEntries(parts)).toEqual({
    'other/a.pdf:translates': [['new', 2]],
    'other/a.pdf:cues': [3],
  })
  expect(listener.mock.calls.at(-1)).toEqual([new Map([['new', 2]])])
})

test('listeners get all entries after an addition, and entries of another window are kept', async () => {
  const { answers, parts } = new FakeLibrary('current')
  const store = new TranslatesStore(fakeHost(answers).host, { register: () => () => {} })
  const document = { path: '/a.docx', workspaceId: 'current' }
  // `other` is on the disk but not in `known`, like an entry that another window has added. It
  // must survive although the listeners here never get it.
  parts.set('current/a.docx:translates', [['other', 0]])
  let known = new Map<string, unknown>([['old', 1]])
  store.onChange(document, (translates) => {
    known = translates
  })
  // `known` is read when the addition has its turn. The second one therefore starts from a map
  // that already holds `a`; a map passed at the call would lack it.
  const add = (key: string) => store.add(document, new Map([[key, 2]]), () => known)
  await Promise.all([add('a'), add('b')])
  expect([...known.keys()]).toEqual(['old', 'a', 'b'])
  expect(Object.fromEntries(parts)).toEqual({
    'current/a.docx:translates': [
      ['other', 0],
      ['a', 2],
      ['b', 2],
    ],
  })
})

/**
 * One id is the beginning of the other, so the parser has to prefer the longest that fits.
 */
const known = ['my', 'my-service']

// `my-services` doesn't begin with `my-service-`, so `my` is the provider and `services` the unit.
// For an unknown service the first piece counts as its id, unless no ids are given at all.
test.each([
  ['de-my-service-PDF2ZH', { path: {} }, known, { provider: 'my-service', plugin: 'PDF2ZH' }],
  [
    'de-my-two-words',
    { path: {}, translatePlugin: 'two-words' },
    known,
    { provider: 'my', plugin: 'two-words' },
  ],
  ['de-my-service-ch-1', [], known, { translateId: 'de-my-service', provider: 'my-service', unit: 'ch-1' }],
  ['de-my-services', [], known, { translateId: 'de-my', provider: 'my', unit: 'services' }],
  ['de-my-service', [], known, { provider: 'my-service' }],
  ['de-gone-3', [], known, { translateId: 'de-gone', provider: 'gone', unit: '3' }],
  ['de-gone-service', [], undefined, { provider: 'gone-service' }],
])('the key %s', (key, entry, providerIds, expected) => {
  expect(parseTranslateKey(key, entry, providerIds)).toEqual({ translateId: key, lang: 'de', ...expected })
})

// In the first row both `ch-1` and `1` are units. The search runs from the left and meets `ch-1`
// first, so `ch` doesn't end up in the provider. `removed` is no unit of the document, so the last
// row falls back on the known ids.
test.each([
  ['my-gone-service-ch-1', 'my-gone-service', 'ch-1'],
  ['gone-service-1', 'gone-service', '1'],
  ['my-service-removed', 'my-service', 'removed'],
])('a translation by a service that is gone is found by its unit: %s', (rest, provider, unit) => {
  const found = parseTranslateKey(`de-${rest}`, [], known, new Set(['1', 'ch-1']))
  expect(found).toEqual({ translateId: `de-${provider}`, lang: 'de', provider, unit })
})
