/*
 * Tests the media requests with a scripted plugin whose operations each test sets as it goes. Most
 * calls pass through the request handlers, while the time limit and the subtitles are tested on
 * the download functions themselves. The operations show what the plugin receives, and the replies
 * show how its varied results are brought into one form.
 */
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { getAppPaths, storeSetting } from '../../host'
import { ytdlpAnalyze, ytdlpDownloadSubtitles } from '../downloads'
import { scriptedPlugin } from './testing/scripted-plugin'

const { operations, ask } = scriptedPlugin('Ytdlp')
const url = 'http://example.test/film'

test('an analysis gets the cleaned address and the proxy, and has a time limit', async () => {
  // No operation is set yet, so the first call shows the error for a plugin that lacks it.
  expect(await ask('getYtdlpDownloadInfo', url)).toMatchObject({
    error: { message: 'Ytdlp plugin does not implement analyze()' },
  })
  await storeSetting('proxy', {
    type: 'custom',
    proxy: [{ type: 'socks', hostname: 'p.test', port: 9, active: true }],
  })
  operations.analyze = (options) => options
  expect(await ask('getYtdlpDownloadInfo', 'example.test/film')).toEqual({
    success: true,
    data: { url, proxy: 'socks://p.test:9' },
  })
  // This promise never settles, so only the time limit can end the call. It is passed directly
  // because the request has no parameter for it.
  operations.analyze = () => new Promise(() => {})
  await expect(ytdlpAnalyze(url, 5)).rejects.toThrow('Request timed out after 5ms')
})

// A result may be a path, a list or a record. The last text of a list counts, so `['/a', '/b', 3]`
// gives `/b`. The plugin's own thumbnail beats the given one, and `success: false` counts even
// beside a path.
test.each([
  ['/a', { data: { path: '/a', thumbnail: 'given' } }],
  [['/a', '/b', 3], { data: { path: '/b' } }],
  [{ data: ['/a', '/b'], thumbnail: 'own' }, { data: { path: '/b', thumbnail: 'own' } }],
  [{ success: true }, { success: false, error: 'No download file generated' }],
  [
    { success: false, path: '/a' },
    { success: false, error: 'Ytdlp plugin download failed' },
  ],
])('the plugin’s result %j is the reply %j', async (result, reply) => {
  operations.downloadVideo = () => result
  expect(await ask('ytdlpDownloadVideo', { url, thumbnail: 'given' })).toMatchObject(reply)
})

test('neither the id nor the page’s title leads out of the download’s folder', async () => {
  operations.downloadVideo = vi.fn(() => '/a')
  expect(await ask('ytdlpDownloadVideo', { url, uuid: '..' })).toMatchObject({ success: false })
  await ask('ytdlpDownloadVideo', { url, uuid: 'u', localFilename: '../a/b' })
  const destination = join(getAppPaths().temp.path, 'ytdlp/u')
  // Exactly one call proves that the request with the id `..` was refused before it reached the
  // plugin.
  expect(operations.downloadVideo).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ filename: '-a-b', destination, outputPath: destination, uuid: 'u' }),
  )
})

test('a subtitle download returns its failures', async () => {
  const download = () => ytdlpDownloadSubtitles({ url, outputDir: '/out' })
  expect(await download()).toMatchObject({
    error: 'Ytdlp plugin does not implement subtitle download method',
  })
  operations.downloadSubtitles = ({ outputPath, formats }) => ({
    success: true,
    data: outputPath,
    title: formats,
  })
  expect(await download()).toEqual({ success: true, path: '/out', title: ['vtt', 'srt'] })
  // Both spellings of the operation now exist, and the error shows that the singular one is used.
  operations.downloadSubtitle = () => Promise.reject(new Error('No subtitles'))
  expect(await download()).toEqual({ success: false, error: 'No subtitles' })
})
