// Another interface language, while documents and the pages of the menu are open.
import { mkdtempSync } from 'node:fs'
import { join } from 'node:path'
import { fixturePdf, writeLibrary } from '../pdf-library'
import { RunningApp } from '../running-app'
import { storesOf, type WindowStores } from '../window-stores'
import { type Figure, median } from './figure'
import { whenPageDrawn } from './pdf/pdf-steps'

/**
 * Opens five documents and the pages of the menu, then changes the interface language six times in
 * the same window. The measuring function runs inside the page: it watches the document for
 * mutations, notes the frame after the last one, and counts the resources that the window and its
 * frames have loaded meanwhile. The median time is set beside an empty frame, while for the loaded
 * files the worst change counts, with a limit of zero.
 */
const DOCUMENTS = ['First', 'Second', 'Third', 'Fourth', 'Fifth']
const MENU_PAGES = ['Home', 'Chat', 'Notes', 'Tasks', 'Trash']
/**
 * No language follows itself, as such a change could leave nothing to draw. Two of them come
 * again, so languages used before are measured too.
 */
const LANGUAGES = ['zh', 'ja', 'zh_tw', 'en', 'ja', 'zh']

export async function measureLanguageChange(folder: string): Promise<Figure[]> {
  const userData = mkdtempSync(join(folder, 'language-'))
  const { pdf } = fixturePdf('paper')
  writeLibrary(
    userData,
    DOCUMENTS.map((name) => ({ name, pdf })),
  )
  const app = new RunningApp('dist', userData)
  await app.open()
  try {
    const { page } = app
    for (const name of DOCUMENTS) {
      await page.getByRole('link', { name: 'Home' }).click()
      await page.getByRole('article').filter({ hasText: name }).click()
      await page.evaluate(whenPageDrawn)
    }
    for (const name of MENU_PAGES) await page.getByRole('link', { name }).click()
    // Brings a document to the front again, so that the changes are measured with it in view and
    // the menu pages behind it.
    await page.getByRole('tab', { name: DOCUMENTS[0] }).click()
    await page.evaluate(whenPageDrawn)

    const stores = await storesOf(page)
    const changes: LanguageChange[] = []
    // One change has to come to rest before the next begins, or its mutations would count for the
    // wrong one.
    for (const language of LANGUAGES) changes.push(await stores.evaluate(changeLanguage, language))
    const frame = median(changes.map((change) => change.frame))
    return [
      {
        what: 'Another language, with much open',
        unit: 'ms',
        limit: 250,
        value: median(changes.map((change) => change.drawn)),
        bare: { what: 'an empty frame', value: frame },
      },
      {
        what: 'What it loads',
        value: Math.max(...changes.map(({ loaded }) => loaded)),
        unit: 'files',
        limit: 0,
        bare: { what: 'nothing', value: 0 },
      },
    ]
  } finally {
    await app.stop()
  }
}

interface LanguageChange {
  /** Milliseconds until the last text is on the screen, or in a page behind it. */
  drawn: number
  loaded: number
  frame: number
}

/** Runs in the window. */
async function changeLanguage({ settingStore }: WindowStores, language: string): Promise<LanguageChange> {
  const QUIET_FRAMES = 10
  const painted = () =>
    new Promise<number>((resolve) => {
      // The frame callback runs before the browser paints, and the timer set in it fires after
      // that, so the time includes the frame's own work.
      requestAnimationFrame(() => setTimeout(() => resolve(performance.now())))
    })
  // Each frame keeps its own list of loaded resources, so the window's list alone would miss
  // theirs.
  const windows = [window, ...[...document.querySelectorAll('iframe')].map((frame) => frame.contentWindow)]
  const countLoaded = () =>
    windows.reduce((sum, one) => sum + (one?.performance.getEntriesByType('resource').length ?? 0), 0)

  const before = await painted()
  const loadedBefore = countLoaded()
  // Ends the empty frame used as the reference and starts the clock for the change.
  const started = await painted()
  let hasChanged = false
  const observer = new MutationObserver(() => {
    hasChanged = true
  })
  observer.observe(document, { subtree: true, childList: true, characterData: true, attributes: true })
  // Not awaited, since the end is judged by what appears in the document and not by the promise.
  void settingStore.changeLanguage(language)
  let drawn = started
  // Ends once the frames stay quiet. Without any mutation that takes ten frames, and `drawn` stays
  // at the start, which gives 0 ms.
  for (let quietFrames = 0; quietFrames < QUIET_FRAMES; quietFrames++) {
    const now = await painted()
    if (!hasChanged) continue
    hasChanged = false
    // Only the frame with the latest mutation counts, so the quiet frames waited for afterwards do
    // not lengthen the result.
    drawn = now
    quietFrames = 0
  }
  observer.disconnect()
  return { drawn: drawn - started, loaded: countLoaded() - loadedBefore, frame: started - before }
}
