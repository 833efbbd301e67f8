// Steps in the dialogs for custom voices, with a plugin whose server can clone voices.
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { getVoiceCloneAssetReferenceSample } from '../../ui/tts/voices/recording/reading-samples'
import { addModels } from './service-models'

const PLUGIN = 'Qwen3-TTS on your server'

/** Writes a recording of the sample text, which can stand in for the microphone. Returns its path. */
export function speakSample(folder: string): string {
  const path = join(folder, 'sample.wav')
  execFileSync('flite', ['-voice', 'rms', '-t', getVoiceCloneAssetReferenceSample('en'), '-o', path])
  return path
}

export async function openVoices(page: Page, serviceUrl: string, models: string[]) {
  await addModels(page, serviceUrl, PLUGIN, ...models)
  await page.reload()
  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('button', { name: 'Text-to-Speech' }).click()
  await page.getByRole('combobox', { name: 'Speech Plugin' }).click()
  await page.getByText(PLUGIN, { exact: true }).click()
  await page.getByRole('button', { name: 'Manage' }).click()
}

export const voiceManager = (page: Page) => page.getByRole('dialog', { name: 'Manage custom voices' })

export const voiceAdder = (page: Page) => page.getByRole('dialog', { name: 'Add voice' })
