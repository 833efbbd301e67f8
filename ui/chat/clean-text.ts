// The plain text of a message, for titles and memories.

const ADDRESS = /https?:\/\/[^\s<>"'`]+/gi

/** Without Markdown: code, pictures, links and signs are gone; web addresses in running text stay whole. */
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

/** Changes a text around its web addresses, each of which is a word without a meaning meanwhile. */
export function preserveUrls(text: string, change: (masked: string) => string): string {
  const addresses: string[] = []
  const masked = text.replace(ADDRESS, (address) => `URLTOKEN${addresses.push(address) - 1}X`)
  return change(masked).replace(/URLTOKEN(\d+)X/g, (token, index) => addresses[Number(index)] ?? token)
}
