// From the click on a plugin's card until its screen is painted, for the first time in a run of the application.
import { mkdtempSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { installProbe } from '../plugins/pack-probe'
import { RunningApp } from '../running-app'
import { type Figure, median } from './figure'

const SCREEN_BYTES = 500_000
const RUNS = 3

export async function measurePluginScreen(folder: string): Promise<Figure[]> {
  const screen = "exports.default = () => require('react').createElement('h2', { id: 'shown' }, 'Shown')"
  // Real library code, which the browser has to scan as it would a bundled screen.
  const library = readFileSync('node_modules/react-dom/cjs/react-dom-client.production.js', 'utf8')
  const wholeFunctions = library.slice(0, library.indexOf('\nfunction ', SCREEN_BYTES))
  const large = `function unused() {${wholeFunctions}\n}\n${screen}`
  const [ours, bare] = [[], []] as [number[], number[]]
  for (let run = 0; run < RUNS; run++) {
    ours.push(await timeOpening(folder, large))
    bare.push(await timeOpening(folder, screen))
  }
  return [
    {
      what: `A plugin's screen of ${Math.round(large.length / 1000)} KB`,
      value: median(ours),
      unit: 'ms',
      limit: 300,
      bare: { what: 'a screen of one line', value: median(bare) },
    },
  ]
}

async function timeOpening(folder: string, source: string): Promise<number> {
  const userData = mkdtempSync(join(folder, 'screen-'))
  installProbe(userData, {}, { 'components.js': source })
  const app = new RunningApp('dist', userData, {
    env: { SIVU_BUILTIN_PLUGINS: mkdtempSync(join(folder, 'none-')) },
  })
  try {
    await app.open()
    await app.page.getByRole('button', { name: 'Settings' }).click()
    await app.page.getByRole('button', { name: 'Plugins' }).click()
    const opener = app.page.getByRole('article', { name: 'Probe' }).getByRole('button').first()
    await opener.hover()
    return await opener.evaluate(clickUntilPainted)
  } finally {
    await app.stop()
  }
}

/** Runs in the page. */
async function clickUntilPainted(button: HTMLElement): Promise<number> {
  const clicked = performance.now()
  button.click()
  while (!document.getElementById('shown')) await new Promise(requestAnimationFrame)
  await new Promise((resolve) => setTimeout(resolve)) // The frame is painted before the next task.
  return performance.now() - clicked
}
