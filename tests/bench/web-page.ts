// The blocks of a long web page, from the request of the window to its answer.
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { WebPageRuntimeClient } from '../../ui/readers/web/session/runtime-client'
import { RunningApp } from '../running-app'
import { type Figure, median, ratio } from './figure'

/**
 * The name of the figure repeats this number as text, so change both together.
 */
const PARAGRAPHS = 5000
const ROUNDS = 5

const paragraph = (index: number) =>
  `<p>Paragraph ${index} tells of <b>whales</b>, which <a href="/${index}">sing</a> across the quiet ocean at night.</p>`

export async function measureWebPage(folder: string): Promise<Figure[]> {
  const html = `<title>Long</title><article>${Array.from({ length: PARAGRAPHS }, (_, index) => paragraph(index)).join('')}`
  const server = createServer((_request, response) =>
    response.setHeader('content-type', 'text/html').end(html),
  )
  // Port 0 lets the system choose, and the chosen port can be read from address() only once the
  // server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const env = { SIVU_BUILTIN_PLUGINS: join(folder, 'no-plugins') }
  const app = new RunningApp('dist', join(folder, 'web-page'), { env })
  try {
    await app.open()
    const { page } = app
    await page.getByRole('button', { name: 'Open Web Page' }).click()
    await page.getByLabel('URL Address').fill(`http://127.0.0.1:${(server.address() as AddressInfo).port}`)
    await page.keyboard.press('Enter')
    await page.getByRole('tab', { name: 'Long' }).waitFor()

    const ours: number[] = []
    const bare: number[] = []
    // The client gets a runner that times each script in the window. It returns the new length of
    // the list, not what the script found, so the result of extractBlockMarkup() means nothing
    // here.
    const runtime = new WebPageRuntimeClient(async (script) =>
      ours.push(await page.evaluate(timeScript, script)),
    )
    // Both kinds alternate, so a slow spell of the machine touches both. The median then drops
    // outliers: 90, 40, 41, 43 and 42 ms give 42.
    for (let round = 0; round < ROUNDS; round++) {
      bare.push(
        await page.evaluate(timeScript, `[...document.querySelectorAll('p')].map((p) => p.innerText)`),
      )
      await runtime.extractBlockMarkup()
    }
    return [ratio('Web page: 5,000 paragraphs as blocks', median(ours), 3, 'innerText of each', median(bare))]
  } finally {
    await app.stop()
    server.close()
  }
}

/** Runs in the window. */
async function timeScript(source: string): Promise<number> {
  // Playwright sends this function to the page as source text, so it can't use variables of this
  // module. The clock is read in the page, which keeps Playwright's own round trip out of the
  // time.
  const started = performance.now()
  await hostChannel.invoke('web-view:run', document.querySelector('iframe')?.id, source)
  return performance.now() - started
}
