/*
 * Checks the wording of the question that the user must answer before a foreign plugin is
 * installed.
 */
import { expect, test } from 'vitest'
import type { InstalledPlugin } from '../../../bridge/plugins'
import { ownUserData } from '../../host/testing/own-user-data'
import { foreignPluginQuestion } from './management'

ownUserData()

const installed = (fields: Partial<InstalledPlugin>): InstalledPlugin => ({
  pluginId: 'Whisper',
  version: '1.0.0',
  title: 'Speech recognition',
  pluginDir: '/plugins/Whisper@1.0.0',
  isInstalled: true,
  ...fields,
})

// Without a replaced plugin there is no detail at all. The version is named only when the replaced
// plugin is foreign too.
test.each([
  [undefined, undefined],
  [installed({}), 'It replaces Sivu’s own “Speech recognition”.'],
  [installed({ isForeign: true }), 'It replaces “Speech recognition” 1.0.0.'],
])('the question before a foreign plugin is installed says what it replaces', (replaced, detail) => {
  // The line breaks must collapse to one space, and the 240 characters after them must be cut.
  const title = `Whisper\n\n${'is harmless '.repeat(20)}`
  const question = foreignPluginQuestion({ pluginId: 'Whisper', version: '9.0.0', title }, replaced)
  expect(question.message).toMatch(
    /^“Whisper is harmless .{1,60}” doesn’t come from Sivu and will run with your full/,
  )
  expect(question.detail).toBe(detail)
})
