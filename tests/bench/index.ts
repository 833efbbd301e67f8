// How fast the application is, each figure beside the least that the same machine needs for it in the same run.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { printFigure } from './figure'
import { measureIdle } from './idle'
import { measureImport } from './import'
import { measurePdf } from './pdf'
import { measureStart } from './start'
import { measureWire } from './wire'

process.env.SIVU_HEADLESS = '1'
const folder = mkdtempSync(join(tmpdir(), 'sivu-bench-'))
try {
  for (const measure of [measureStart, measureWire, measureIdle, measureImport, measurePdf])
    (await measure(folder)).forEach(printFigure)
} finally {
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
}
