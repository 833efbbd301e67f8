/*
 * Runs a real model download against a local server that breaks every connection, and checks the
 * rejection, the single failure event and the empty model folder.
 */
import { readdirSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { serve, temporaryLibrary } from '../../library/testing/fixtures'
import { DownloadManager } from './download-manager'
import { ModelDownloads } from './model-downloads'
import { getWhisperModelPath } from './model-folder'

temporaryLibrary()

test('a model that keeps breaking off is reported as failed once, and leaves no file', async () => {
  // Destroying only after the chunk is written lets the response start, so the error becomes
  // `downloadInterrupted` instead of `downloadFailed`.
  const downloadLink = await serve((_request, response) => response.write('half', () => response.destroy()))
  const models = new ModelDownloads(new DownloadManager({ retryDelayMs: 1 }))
  const onFailed = vi.fn()
  models.events.on('model-download:failed', onFailed)
  await expect(models.download({ value: 'tiny.bin', downloadLink })).rejects.toThrow('下载被中断')
  expect(onFailed).toHaveBeenCalledExactlyOnceWith({
    modelValue: 'tiny.bin',
    error: '下载被中断',
    reason: { code: 'downloadInterrupted', values: {} },
  })
  expect(readdirSync(getWhisperModelPath())).toEqual([])
})
