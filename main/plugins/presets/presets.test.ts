/*
 * Checks how curated presets are merged into the user's own, and how the requests read and store
 * the result in `agent.json`. The first two tests call the merge directly with small groups, the
 * next looks only at the curated data, and the last goes through the request handlers and compares
 * their replies with the file on disk. The steps of that last test build on each other, since each
 * one starts from the file that the step before has left.
 */
import { readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { InterfaceLanguage } from '../../../base/interface-languages'
import type { AgentPreset, AgentPresetCategory } from '../../../bridge/ai'
import curated from '../../../resources/AIPlugins/agent.json'
import { getAppPaths } from '../../host'
import { ownUserData } from '../../host/testing/own-user-data'
import { presetRequests } from '.'
import { mergeAgentInfo } from './merge-agent-info'

ownUserData()
const file = join(getAppPaths().aiPlugin.path, 'agent.json')

/**
 * Both sides of a merge get the same category id, so their agents meet in one category. The cast
 * lets a test name only the fields it needs.
 */
const group = (...agents: Partial<AgentPreset>[]): AgentPresetCategory[] => [
  { id: 'g', agents: agents as AgentPreset[] },
]

// Versions compare by number, not as text: 1.10.0 is newer than 1.2.0. A missing version loses
// even to 0.0.1, and 1.0 equals 1.0.0, in which case the user's preset stays.
test.each([
  ['1.2.0', '1.10.0', 'own'],
  ['1.10.0', '1.2.0', 'curated'],
  ['0.0.1', undefined, 'curated'],
  ['1.0', '1.0.0', 'own'],
])('of a curated preset %s and the one that the user has, %s, the newer counts', (version, than, name) => {
  const own = group({ id: '1', name: 'own', version: than, icon: 'x' }, { id: 'mine' })
  const { data, changed } = mergeAgentInfo(group({ id: '1', name: 'curated', version }), own)
  // The icon survives even when the curated preset wins, because that one brings none.
  expect(data[0]?.agents).toMatchObject([{ name, icon: 'x' }, { id: 'mine' }])
  expect(changed).toBe(name === 'curated')
})

test('a curated preset that the user has edited stays as it is', () => {
  // The user's preset has no version, which alone would let the curated one win. The differing
  // author is what keeps it.
  const own = group({ id: '1', name: 'edited', author: 'SivuAI' })
  const curated = group({ id: '1', name: 'curated', author: 'SivuAI Curated', version: '2.0.0' })
  expect(mergeAgentInfo(curated, own)).toEqual({ data: own, changed: false })
})

test('curated presets have texts in every language of the interface', () => {
  type Texts = Pick<AgentPreset, 'name' | 'description' | 'capabilities'>
  const translations: Record<Exclude<InterfaceLanguage, 'en'>, Texts>[] = curated.flatMap(({ agents }) =>
    agents.map((agent) => agent.translations),
  )
  const texts = translations.flatMap((languages) => Object.values(languages))
  // An empty list would pass the next check without testing anything.
  expect(texts.length).toBeGreaterThan(0)
  expect(texts.filter(({ name, description }) => !name || !description)).toEqual([])
})

test('curated presets are there from the first start, beside what the user adds', async () => {
  const presets = await presetRequests['plugin.getAgentInfo']()
  expect(presets.flatMap(({ agents }) => agents.map(({ id }) => id))).toContain('1743460001009')
  // A second read with nothing new to merge must not write the file again.
  const { mtimeMs } = statSync(file)
  await presetRequests['plugin.getAgentInfo']()
  expect(statSync(file).mtimeMs).toBe(mtimeMs)

  const mine = [...presets, { id: 'mine', agents: [] }]
  await presetRequests['plugin.setAgentConfig'](mine)
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual(mine)
  writeFileSync(file, 'damaged')
  // Unreadable content counts as no presets, so the reply is the first one again, without the
  // category `mine`.
  expect(await presetRequests['plugin.getAgentInfo']()).toEqual(presets)
})
