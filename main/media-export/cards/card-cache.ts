// Cards are kept as PNG files, named by everything that decides how they look.
import { createHash } from 'node:crypto'
import { readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Image } from '@napi-rs/canvas'
import { ensureFolder, placeFile, resolveUserDataPath } from '../../host'
import type { CardLayout } from './card-layout'

/** Raised when cards of the same layout are drawn in another way. */
const DRAWING_VERSION = 6

const STAMP = '.cleanup-stamp'
const CLEAN_UP_INTERVAL_MS = 12 * 60 * 60 * 1000
const MAX_AGE_MS = 7 * 24 * 60 * 60 * 1000

const cacheFolder = () => resolveUserDataPath('SivuData/cache/media-subtitle-overlay')

export function cardPath(layout: CardLayout): string {
  const look = JSON.stringify({ version: DRAWING_VERSION, ...layout })
  return join(cacheFolder(), `${createHash('sha1').update(look).digest('hex')}.png`)
}

/** Returns nothing for a file that is missing or damaged. */
export async function readCard(path: string): Promise<Image | undefined> {
  const { loadImage } = await import('@napi-rs/canvas')
  return readFile(path)
    .then(loadImage)
    .catch(() => undefined)
}

export const storeCard = (path: string, png: Uint8Array): Promise<void> =>
  placeFile(path, (beside) => writeFile(beside, png))

/** Removes old cards, at most twice a day. A card that is still in use is drawn again the next time. */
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

/** In milliseconds; endless for a file that is missing. */
const ageOf = (path: string): Promise<number> =>
  stat(path).then(
    ({ mtimeMs }) => Date.now() - mtimeMs,
    () => Number.POSITIVE_INFINITY,
  )
