// The plain text of a message, for titles and memories.

const ADDRESS = /https?:\/\/[^\s<>"'`]+/gi

/** Without Markdown: code, pictures, links and signs are gone; web addresses in running text stay whole. */
export function cleanText(text = ''): string {
  const addresses: string[] = []
  const withTokens = text.replace(ADDRESS, (address) => `URLTOKEN${addresses.push(address) - 1}X`)
  const plain = withTokens
    .replace(/\r/g, '\n')
    .replace(/```[\s\S]*?```/g, ' ')
    .replace(/`[^`]*`/g, ' ')
    .replace(/!\[[^\]]*\]\([^)]*\)/g, ' ')
    .replace(/\[[^\]]*\]\([^)]*\)/g, ' ')
    .replace(/[#>*_~-]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
  return plain.replace(/URLTOKEN(\d+)X/g, (token, index) => addresses[Number(index)] ?? token)
}
