// The built-in engines, through the bridge.
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { RunningApp } from '../../running-app'
import type { Figure } from '../figure'
import { heartbeat } from '../standstill'
import { measureDownload } from './download'
import { measurePdf } from './pdf'
import { measureRecognition } from './recognition'
import { measureSpeech } from './speech'

/** Each gets the running application and an empty folder. */
const measures = [measureRecognition, measureSpeech, measureDownload, measurePdf]

export async function measureEngines(benchFolder: string): Promise<Figure[]> {
  const figures: Figure[] = []
  for (const measure of measures) {
    // Named after the function, for example engines/measurePdf.
    const folder = join(benchFolder, 'engines', measure.name)
    mkdirSync(folder, { recursive: true })
    // A new application for each measurement, so memory and pauses don't carry over. Its data lies
    // beside the folder, not in it, which keeps the folder empty.
    const app = new RunningApp('dist', `${folder}-user-data`, { env: { NODE_OPTIONS: heartbeat } })
    await app.open()
    try {
      await app.page.evaluate(() => SIVU.plugin.getPluginsConfig().then(() => {})) // waits for the first install
      figures.push(...(await measure(app, folder)))
    } finally {
      // Also runs when a measurement throws, so no application is left behind.
      await app.stop()
    }
  }
  return figures
}
