const CONTAINER = 'META-INF/container.xml'

/**
 * Where an EPUB book begins among the names in its zip file: "", or "Name/" when somebody has zipped the folder of the
 * book instead of what is in it.
 */
export function findBookFolder(names: string[]): string {
  const containers = names.filter((name) => `/${name}`.endsWith(`/${CONTAINER}`))
  const folders = containers.map((name) => name.slice(0, -CONTAINER.length))
  return folders.toSorted((one, other) => one.length - other.length)[0] ?? ''
}
