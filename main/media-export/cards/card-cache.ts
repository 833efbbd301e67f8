// Caches the cards as PNG files. Each name is a hash of everything that determines how the card looks.
import { createHash } from 'node:crypto'
import { readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Image } from '@napi-rs/canvas'
import { ensureFolder, placeFile, resolveUserDataPath } from '../../host'
import type { CardLayout } from './card-layout'

/** Must be increased when the code draws cards of the same layout differently. */
const DRAWING_VERSION = 6

const STAMP = '.cleanup-stamp'
const CLEAN_UP_INTERVAL_MS = 12 * 60 * 60 * 1000
const MAX_AGE_MS = 7 * 24 * 60 * 60 * 1000

const cacheFolder = () => resolveUserDataPath('SivuData/cache/media-subtitle-overlay')

export function cardPath(layout: CardLayout): string {
  const look = JSON.stringify({ version: DRAWING_VERSION, ...layout })
  return join(cacheFolder(), `${createHash('sha1').update(look).digest('hex')}.png`)
}

/** Returns undefined when the file is missing or damaged. */
export async function readCard(path: string): Promise<Image | undefined> {
  const { loadImage } = await import('@napi-rs/canvas')
  return readFile(path)
    .then(loadImage)
    .catch(() => undefined)
}

export const storeCard = (path: string, png: Uint8Array): Promise<void> =>
  placeFile(path, (beside) => writeFile(beside, png))

/** Removes old cards, at most twice a day. A removed card is drawn again when it is needed. */
export async function prepareCardCache(): Promise<void> {
  const folder = cacheFolder()
  await ensureFolder(folder)
  if ((await ageOf(join(folder, STAMP))) < CLEAN_UP_INTERVAL_MS) return
  const cards = (await readdir(folder)).filter((name) => name.endsWith('.png'))
  await Promise.all(
    cards.map(async (name) => {
      if ((await ageOf(join(folder, name))) > MAX_AGE_MS) await rm(join(folder, name), { force: true })
    }),
  )
  await writeFile(join(folder, STAMP), '')
}

/** Returns the age of a file in milliseconds, or infinity when it is missing. */
const ageOf = (path: string): Promise<number> =>
  stat(path).then(
    ({ mtimeMs }) => Date.now() - mtimeMs,
    () => Number.POSITIVE_INFINITY,
  )
