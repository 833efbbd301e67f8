/** People leave the scheme out. What is no address even with one stays as it is. */
export function normalizeUrl(address: string): string {
  const text = address.trim()
  return (URL.parse(text) ?? URL.parse(`https://${text}`))?.href ?? text
}
