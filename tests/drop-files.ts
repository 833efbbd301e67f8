import type { Locator } from 'playwright-core'
import { settledBox } from './settled-box'

/** Drops files through the browser's input, as the system does. Only then can the page learn their paths. */
export async function dropFiles(target: Locator, files: string[]) {
  const box = await settledBox(target)
  const data = { items: [], files, dragOperationsMask: 1 }
  const place = { x: box.x + box.width / 2, y: box.y + box.height / 2, data }
  const session = await target.page().context().newCDPSession(target.page())
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await session.send('Input.dispatchDragEvent', { type, ...place })
}
