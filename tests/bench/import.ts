// Documents on their way into the library, beside a plain copy of the same files.
import { mkdirSync, rmSync } from 'node:fs'
import { copyFile } from 'node:fs/promises'
import { join } from 'node:path'
import { importRequests } from '../../main/library/import/import'
import { makePdf } from '../../main/library/testing/pdf-fixture'
import type { AppWindow } from '../../main/platform'
import { type Figure, median, timed } from './figure'

const RUNS = 5

export async function measureImport(folder: string): Promise<Figure[]> {
  process.env.SIVU_USER_DATA = join(folder, 'import')
  const library = join(process.env.SIVU_USER_DATA, 'Sivu.library')
  mkdirSync(library, { recursive: true })
  return [
    await compare('Import of 2,000 small PDFs', makePdfs(folder, 2000, 20_000), library),
    await compare('Import of 500 PDFs of 1 MB', makePdfs(folder, 500, 1_000_000), library),
  ]
}

function makePdfs(folder: string, count: number, bytes: number): string[] {
  const sources = join(folder, `pdfs-of-${bytes}`)
  mkdirSync(sources)
  const page = '0 0 m '.repeat(bytes / 60) // ten of them
  return Array.from({ length: count }, (_, index) => {
    const path = join(sources, `${index}.pdf`)
    makePdf(path, { pages: Array(10).fill(page), info: `/Title (Document ${index})` })
    return path
  })
}

async function compare(what: string, paths: string[], library: string): Promise<Figure> {
  const { 'file.saveFile': saveFile } = importRequests({ window: { push() {} } as unknown as AppWindow })
  const imports: number[] = []
  const copies: number[] = []
  for (let run = 0; run < RUNS; run++) {
    const copy = join(library, 'copy')
    mkdirSync(copy)
    copies.push(
      await timed(async () => {
        for (const [index, path] of paths.entries()) await copyFile(path, join(copy, `${index}.pdf`))
      }),
    )
    imports.push(await timed(() => Promise.all(paths.map((path, index) => saveFile(path, String(index))))))
    for (const name of ['copy', 'pdf']) rmSync(join(library, name), { recursive: true })
  }
  return {
    what,
    value: median(imports),
    unit: 'ms',
    limit: 2000,
    bare: { what: 'a plain copy', value: median(copies) },
    ratioLimit: 2,
  }
}
