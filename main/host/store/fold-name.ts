// Compares names of files as disks do. Windows and macOS find "noteData.json" under many other names too, so a check of
// names that come from records, packages, backups or servers must not compare them letter by letter.

/** The other names of the same content on Windows, as in "file.json::$DATA". */
const STREAM = /:[^:\\/]*:\$[^\\/]*/g

/** Windows leaves these out at the end of a name. */
const DROPPED_END = /(?<=[^\\/. ])[. ]+(?=[\\/]|$)/g

/** Some disks skip the characters that nobody sees. */
const INVISIBLE = /\p{Default_Ignorable_Code_Point}/gu

/**
 * Two names or paths for which this returns the same text may lead to the same file. The text is only for comparisons: it
 * names no file.
 */
export const foldName = (name: string): string =>
  name
    .replace(INVISIBLE, '')
    .replace(STREAM, '')
    .replace(DROPPED_END, '')
    .normalize('NFC')
    .toLowerCase()
    .toUpperCase() // This makes letters equal that have no pair, such as "ſ" and "s".
    .toLowerCase()
    .normalize('NFC')
