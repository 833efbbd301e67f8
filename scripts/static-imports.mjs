// For bundles that decide themselves which modules share a file: each file that a start has to read costs time.

/** The ids of the modules that are loaded with `entry`, itself included. `graph` is the bundler's. */
export function staticImportsOf(entry, graph) {
  const ids = new Set([entry])
  for (const id of ids) for (const imported of graph.getModuleInfo(id)?.importedIds ?? []) ids.add(imported)
  return ids
}
