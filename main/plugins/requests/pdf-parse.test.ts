/*
 * Runs the parse and cancel requests against a plugin whose operations each test scripts, and
 * checks the replies, the pushes and the folders on disk. Before each test a new folder is made
 * and the path of its a.pdf is remembered as an outside file, although the PDF itself is not
 * written, so a listing of the folder shows just what a parse has created. The cases cover where
 * the output goes, how a failure reaches the caller and which cancel operation decides the reply.
 */
import { mkdirSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import type { PluginInstance } from '../../../base/plugin/instance'
import { userDataFolder } from '../../host'
import { rememberOutsideFiles } from '../../library'
import { report, scriptedPlugin } from './testing/scripted-plugin'

const { operations, ask, pushes } = scriptedPlugin('Parser')

let folder: string
beforeEach(async () => {
  folder = mkdtempSync(join(userDataFolder(), 'outside-'))
  await rememberOutsideFiles([join(folder, 'a.pdf')])
})
/**
 * The blanks around the signal id show that it is trimmed before the plugin and the window get it.
 */
const parse = (config = {}, fileData: object = { path: join(folder, 'a.pdf'), fileId: 'a' }) =>
  ask('localParsePdf', 'Parser', { fileData, config, signalId: ' s ' })

test('a library document is parsed into "extracted", whatever `outputPath` says', async () => {
  operations.convert = ({ outputDir, onProgress }) => {
    report(onProgress, { stage: 'polling', percent: 30 })
    // The upper-case extension must not hide the Markdown file. The layout and content paths are
    // expected in the reply although nothing writes those files.
    writeFileSync(join(String(outputDir), 'Paper.MD'), '')
    mkdirSync(join(String(outputDir), 'images'))
  }
  expect(await parse({ outputPath: folder }, { path: '/pdf/a.pdf', workspaceId: 'w', fileId: 'a' })).toEqual({
    success: true,
    data: {
      extractedPath: '/pdf/extracted',
      mdPath: '/pdf/extracted/Paper.MD',
      imagePath: '/pdf/extracted/images',
      layoutPath: '/pdf/extracted/layout.json',
      contentPath: '/pdf/extracted/content-list.json',
      isAbsPath: false,
      taskId: '',
      batchId: '',
    },
  })
  // The first push comes from the request itself before the plugin runs, the second from the
  // plugin's own report.
  expect(pushes().map(({ data }) => data)).toMatchObject([
    { fileId: 'a', signalId: 's', progress: 0, type: 1, stage: 'loading' },
    { fileId: 'a', signalId: 's', progress: 30, type: 2, stage: 'parsing' },
  ])
})

test('an outside file is parsed into its `outputPath`, and only without one beside itself', async () => {
  operations.convert = ({ outputDir }) => {
    const outputPath = join(String(outputDir), 'a.md')
    writeFileSync(outputPath, '')
    // The plugin names a folder as `mdPath` and gives a numeric task id inside a result, yet the
    // reply must contain the file and the ids as trimmed text.
    return { mdPath: outputDir, data: { batchId: ' b ' }, results: [{ outputPath, taskId: 7 }] }
  }
  const outputPath = join(folder, 'markdown/a')
  expect(await parse({ outputPath })).toMatchObject({
    data: {
      extractedPath: outputPath,
      mdPath: join(outputPath, 'a.md'),
      isAbsPath: true,
      taskId: '7',
      batchId: 'b',
    },
  })
  // This listing has to come before the second parse, which creates "extracted" in the same
  // folder.
  expect(readdirSync(folder)).toEqual(['markdown'])
  expect(await parse()).toMatchObject({ data: { extractedPath: join(folder, 'extracted') } })
})

test('a failure that the plugin returns fails the request, without the key that it quotes', async () => {
  operations.convert = ({ apiKey }) => ({ success: false, error: `${apiKey} was refused` })
  await expect(parse({ apiKey: 'sk-123456' })).rejects.toThrow('*** was refused')
})

const broken = () => Promise.reject(new Error('Broken'))

// In the first row `cancelParse` returns undefined, which counts as accepted. In the second,
// `stopProcess` refuses the bare id and accepts the object. In the third, a later refusal doesn't
// hide the earlier error.
test.each<[PluginInstance, object]>([
  [{ cancelProcess: () => false, cancelParse: () => {} }, { success: true }],
  [
    { cancelProcess: broken, stopProcess: (job) => typeof job === 'object' && job },
    { success: true, data: { signalId: 's', processId: 's' } },
  ],
  [
    { cancelParsePdf: broken, abortProcess: () => false },
    { success: false, error: { message: 'Broken' } },
  ],
  [
    { cancelProcess: () => false },
    { success: false, error: { message: 'Plugin does not support PDF to Markdown cancellation' } },
  ],
])('a cancel tries each operation until one accepts (%#)', async (script, reply) => {
  Object.assign(operations, script)
  expect(await ask('cancelLocalParsePdf', 'Parser', ' s ')).toEqual(reply)
})
