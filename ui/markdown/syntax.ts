type Additions = Record<string, unknown[]>

/**
 * The same plugin, for one that only adds to the parser, with what it adds made once. Each text has a parser of its own,
 * and to make all of that anew takes as long as to read a paragraph.
 */
export function madeOnce(plugin: () => void) {
  const additions: Additions = {}
  plugin.call({ data: () => additions })
  return function (this: { data(): unknown }) {
    const data = this.data() as Additions
    for (const [kind, added] of Object.entries(additions)) data[kind] = [...(data[kind] ?? []), ...added]
  }
}
