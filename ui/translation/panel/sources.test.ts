/*
 * Checks that a choice whose source has gone resolves to nothing, and that a default is used only
 * if there was no choice at all.
 */
import { expect, test } from 'vitest'
import { fakeService } from '../../dev/fake-chats'
import { resolveSource, type SourceChoice } from './sources'

const plugin = { id: 'Deep', name: 'Deep', models: [] }
const other = { ...fakeService, id: 'other' }
/**
 * With both kinds on offer and no earlier choice, the service wins over the plugin, hence "other"
 * in the first case.
 */
const sources = { plugins: [plugin], services: [other] }
/**
 * Names a service that is absent from `sources`.
 */
const gone = { serviceId: 'local', modelId: 'm' }

test.each<[string, SourceChoice | undefined, object, string | undefined]>([
  ['nobody has chosen yet', undefined, {}, 'other'],
  ['the last service cannot be reached', undefined, { agentTranslateCached: gone }, undefined],
  [
    'the last plugin is gone',
    undefined,
    { translateCached: { providerType: 'plugin', pluginId: 'Old' } },
    undefined,
  ],
  ['the picked service cannot be reached', { kind: 'service', id: 'local', modelId: 'm' }, {}, undefined],
  ['the picked plugin is there', { kind: 'plugin', id: 'Deep', modelId: '' }, {}, 'Deep'],
])('when %s, no text goes to another source', (_, picked, settings, id) => {
  expect(resolveSource(sources, picked, settings)?.id).toBe(id)
})
