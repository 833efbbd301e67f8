/** Adds the scheme if the user left it out. Text that is no address even with one is returned unchanged. */
export function normalizeUrl(address: string): string {
  const text = address.trim()
  return (URL.parse(text) ?? URL.parse(`https://${text}`))?.href ?? text
}
