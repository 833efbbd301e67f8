// Reads what the dictionary of a font says about its glyphs.

/** The part of a PDF engine's dictionaries that is needed here. */
export interface Dictionary {
  get(key: string): unknown
  getArray(key: string): unknown
}

const MAX_CODE = 255

/** Returns the names that the font gives to glyphs, by their codes. */
export function readGlyphNames(font: Dictionary): Map<number, string> {
  const names = new Map<number, string>()
  const encoding = font.get('Encoding') as Partial<Dictionary> | undefined
  const entries = encoding?.getArray?.('Differences')
  let code = 0
  for (const entry of Array.isArray(entries) ? entries : []) {
    if (typeof entry === 'number') {
      code = entry
      continue
    }
    if (entry?.name && entry.name !== '.notdef') names.set(code, entry.name)
    if (++code > MAX_CODE) break
  }
  return names
}
