/*
 * Measures the speech of the voice flite-rms through the application, beside Flite started
 * directly with the same text. PocketSphinx listens to both recordings of a few sentences, and the
 * words it gets wrong show how clear they are. A long text then gives the speed and the pauses of
 * the host, and serves again as the job to cancel.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { wordErrorRate } from '../../../engines/whisper/testing/speech-samples'
import { readProcessOutput } from '../../../main/platform'
import { speak } from '../../plugins/engine-calls'
import type { RunningApp } from '../../running-app'
import { type Figure, timed } from '../figure'
import { cancelTime, standstillDuring } from './job-figures'

const SENTENCES =
  'People come here to read books. The weather is very good today. She walked to the station with her brother. '
/**
 * The sentences have 108 characters, so a hundred copies give 10,800, which are cut to exactly
 * 10,000, perhaps within a word.
 */
const LONG_TEXT = SENTENCES.repeat(100).slice(0, 10_000)

export async function measureSpeech(app: RunningApp, folder: string): Promise<Figure[]> {
  const ours = (text: string, signalId?: string) =>
    speak(app, 'SystemVoices', { text, voice: 'flite-rms', fileFormat: 'wav', newFile: true, signalId })
  // Writes to the same two files at each call, so a recording has to be used before the next one
  // is made.
  async function bare(text: string) {
    const [textPath, path] = [join(folder, 'text.txt'), join(folder, 'bare.wav')]
    writeFileSync(textPath, text)
    await readProcessOutput('flite', ['-voice', 'rms', '-f', textPath, '-o', path])
    return path
  }
  // The listener makes mistakes of its own. They are in both values, which is why the bare one is
  // shown beside ours.
  const wrongPercent = async (path: string) =>
    wordErrorRate(SENTENCES, String(await readProcessOutput('pocketsphinx_continuous', ['-infile', path]))) *
    100

  const clarity: Figure = {
    what: 'flite-rms, words misheard',
    value: await wrongPercent(await ours(SENTENCES)),
    unit: '%',
    limit: 10,
    bare: { what: 'Flite alone', value: await wrongPercent(await bare(SENTENCES)) },
  }
  // Set inside the job, so that speed and pauses come from the same run.
  let ms = 0
  const standstill = await standstillDuring(app, 'speech', async () => {
    ms = await timed(() => ours(LONG_TEXT))
  })
  const speed: Figure = {
    what: '10,000 characters spoken',
    value: ms / 1000,
    unit: 's',
    bare: { what: 'Flite alone', value: (await timed(() => bare(LONG_TEXT))) / 1000 },
    ratioLimit: 2,
  }
  return [clarity, speed, standstill, await cancelTime(app, 'SystemVoices', (id) => ours(LONG_TEXT, id))]
}
