import { readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { appLogger, ensureFolder, getAppPaths } from '../host'
import { recognizeImageText } from './recognize'

test('what cannot be read gives no text, a line in the log, and leaves no file behind', async () => {
  const { path } = getAppPaths().sivuData
  await ensureFolder(path)
  const damaged = `data:image/png;base64,${btoa('no picture')}`
  expect(await Promise.all([damaged, damaged, 'missing.png'].map(recognizeImageText))).toEqual(['', '', ''])
  expect(readdirSync(path).filter((name) => name.endsWith('.png'))).toEqual([])
  const today = new Date().toISOString().slice(0, 10)
  expect(appLogger.readLogFile(today).match(/ocr error: /g)).toHaveLength(3)
})
