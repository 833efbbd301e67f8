// Checks what is shown in every interface language, in a window of the usual size and in the smallest.
import { setTimeout as wait } from 'node:timers/promises'
import type { JSHandle, Page } from 'playwright-core'
import { type InterfaceLanguage, interfaceLanguageCodes } from '../../base/interface-languages'
import type { WindowStores } from '../window-stores'
import { inspectWindow } from './inspect-window'
import type { Stop } from './stops'
import { findTextFault } from './text-faults'

const USUAL = { width: 1516, height: 950 }
const SMALLEST = { width: 556, height: 639 }

/** Only these are checked in the smallest window: their texts are the longest, so they are the first to be cut off. */
const longLanguages: InterfaceLanguage[] = ['ja', 'en']

/** Formulas, and elements that declare their own language: translations, and the learning wiki. */
const EXCLUDED = 'math, [lang]'

/** Faults count only if they are still there after this time. The page may be loading, fading in or changing its language. */
const SETTLING_TIMEOUT_MS = 20_000
const LOOK_INTERVAL_MS = 50

const changeLanguage = (stores: JSHandle<WindowStores>, language: string) =>
  stores.evaluate(async ({ settingStore }, code) => {
    if (settingStore.settings.language !== code) await settingStore.changeLanguage(code)
  }, language)

/** Begins and ends in English, at the usual size. Returns the faults. */
export async function lookAround(
  page: Page,
  stores: JSHandle<WindowStores>,
  { unfold }: Stop,
  onShown?: (language: string, size: string) => Promise<unknown>,
): Promise<string[]> {
  const faults: string[] = []
  for (const [size, languages] of [
    [USUAL, interfaceLanguageCodes],
    [SMALLEST, longLanguages],
  ] as const) {
    await page.setViewportSize(size)
    if (size === SMALLEST) await unfold?.(page)
    for (const language of languages) {
      await changeLanguage(stores, language)
      const found = await findLastingFaults(page, language)
      faults.push(...found.map((fault) => `${language}, ${size.width} px: ${fault}`))
      await onShown?.(language, `${size.width}`)
    }
  }
  await page.setViewportSize(USUAL)
  return faults
}

/** Checks the quick-translate window, which has a fixed size and follows the language of the main window. */
export async function lookAtQuickWindow(quick: Page, stores: JSHandle<WindowStores>): Promise<string[]> {
  const faults: string[] = []
  for (const language of interfaceLanguageCodes) {
    await changeLanguage(stores, language)
    faults.push(...(await findLastingFaults(quick, language)).map((fault) => `${language}: ${fault}`))
  }
  return faults
}

async function findLastingFaults(page: Page, language: InterfaceLanguage): Promise<string[]> {
  const end = Date.now() + SETTLING_TIMEOUT_MS
  for (;;) {
    const { texts, hidden } = await page.evaluate(inspectWindow, EXCLUDED)
    const faults = [...texts.flatMap((text) => findTextFault({ text, language }) ?? []), ...hidden]
    if (!faults.length || Date.now() > end) return faults
    await wait(LOOK_INTERVAL_MS)
  }
}
