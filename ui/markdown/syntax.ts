type Additions = Record<string, unknown[]>

/**
 * Wraps a plugin that only adds extensions to the parser, so that the extensions are created once. Each text has its own
 * parser, and creating all extensions again takes as long as parsing a paragraph.
 */
export function madeOnce(plugin: () => void) {
  const additions: Additions = {}
  plugin.call({ data: () => additions })
  return function (this: { data(): unknown }) {
    const data = this.data() as Additions
    for (const [kind, added] of Object.entries(additions)) data[kind] = [...(data[kind] ?? []), ...added]
  }
}
