// Finds the modules that a bundle should put into one file, because each file that a start has to read takes time.

/** Returns the ids of the modules that are loaded with `entry`, including itself. `graph` is the bundler's. */
export function staticImportsOf(entry, graph) {
  const ids = new Set([entry])
  for (const id of ids) for (const imported of graph.getModuleInfo(id)?.importedIds ?? []) ids.add(imported)
  return ids
}
