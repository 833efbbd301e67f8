import { sanitizeOutputFileName } from '../../../common/file-names'

const reserved = new Set<string>()

export const outputNameOf = (title: string): string =>
  sanitizeOutputFileName(title.replace(/(?<=.)\.[^.]*$/, '')) || 'transcript'

/** Reserves a name for the plugin's files that no other running transcription uses in this folder. */
export function reserveOutputName(folder: string, title: string): { name: string; release(): void } {
  const base = outputNameOf(title)
  const keyOf = (name: string) => `${folder}/${name.toLowerCase()}`
  let name = base
  for (let number = 2; reserved.has(keyOf(name)); number++) name = `${base}-${number}`
  reserved.add(keyOf(name))
  return { name, release: () => void reserved.delete(keyOf(name)) }
}
