// Finds the files that a parse plugin has written, by the paths in its result or else by their usual names in the
// output folder.
import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord, listOf, textOf } from '../../../base/values'
import type { PdfParseResult } from '../../../bridge/plugins'

/** Returns the paths as the plugin has named them, or absolute ones. */
export async function findParseOutputs(
  answer: unknown,
  folder: string,
): Promise<Omit<PdfParseResult, 'isAbsPath'>> {
  const result = recordOf(answer)
  const data = recordOf(result.data)
  const results = listOf(result.results).map(recordOf)
  const anyMarkdown = (await readdir(folder)).find((name) => /\.md$/i.test(name))
  const markdownFiles = [
    data.mdPath,
    result.mdPath,
    ...listOf(result.mdFiles),
    ...results.map(({ outputPath }) => outputPath),
    join(folder, 'full.md'),
    anyMarkdown && join(folder, anyMarkdown),
  ]
  const candidates = (field: string, usualName: string) => [
    data[field],
    result[field],
    join(folder, usualName),
  ]
  const idOf = (field: string) => textOf(result[field]) || textOf(data[field]) || textOf(results[0]?.[field])
  return {
    extractedPath: folder,
    mdPath: await firstExisting(markdownFiles, 'file'),
    imagePath: await firstExisting(candidates('imagePath', 'images'), 'folder'),
    layoutPath: await firstExisting(candidates('layoutPath', 'layout.json'), 'file'),
    contentPath: await firstExisting(candidates('contentPath', 'content-list.json'), 'file'),
    taskId: idOf('taskId'),
    batchId: idOf('batchId'),
  }
}

/** Returns the first candidate when none exists. */
async function firstExisting(candidates: unknown[], kind: 'file' | 'folder'): Promise<string> {
  const paths = candidates.map(textOf).filter(Boolean)
  for (const path of paths) {
    const entry = await stat(path).catch(() => undefined)
    if (kind === 'file' ? entry?.isFile() : entry?.isDirectory()) return path
  }
  return paths[0] ?? ''
}

const recordOf = (value: unknown) => (isRecord(value) ? value : {})
