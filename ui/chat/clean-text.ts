// The plain text of a message, for titles and memories.

const ADDRESS = /https?:\/\/[^\s<>"'`]+/gi

/** Removes the Markdown from a text, with all code, pictures and links. Plain web addresses stay as they are. */
export const cleanText = (text = ''): string =>
  preserveUrls(text, (masked) =>
    masked
      .replace(/\r/g, '\n')
      .replace(/```[\s\S]*?```/g, ' ')
      .replace(/`[^`]*`/g, ' ')
      .replace(/!\[[^\]]*\]\([^)]*\)/g, ' ')
      .replace(/\[[^\]]*\]\([^)]*\)/g, ' ')
      .replace(/[#>*_~-]+/g, ' ')
      .replace(/\s+/g, ' ')
      .trim(),
  )

/** Applies `change` to a text whose web addresses are replaced by placeholder words meanwhile. */
export function preserveUrls(text: string, change: (masked: string) => string): string {
  const addresses: string[] = []
  const masked = text.replace(ADDRESS, (address) => `URLTOKEN${addresses.push(address) - 1}X`)
  return change(masked).replace(/URLTOKEN(\d+)X/g, (token, index) => addresses[Number(index)] ?? token)
}
