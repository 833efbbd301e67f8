// The kinds of files that the library can import.
import { supportFileTypes } from '../../common/file-types'

const DROPPED_ENDINGS = [
  ...['.epub', '.json', '.pdf', '.docx', '.md', '.zip'],
  ...['.mp4', '.avi', '.mov', '.wmv', '.flv', '.mkv', '.webm'],
  ...['.mp3', '.wav', '.ogg', '.m4a', '.flac', '.aac'],
]

/** The endings that the open dialog offers. */
export const IMPORT_EXTENSIONS = [
  ...['docx', 'epub', 'pdf', 'zip', 'json', 'md', 'mp4', 'avi', 'mov', 'wmv', 'flv', 'mkv', 'webm'],
  ...['mp3', 'wav', 'ogg', 'm4a', 'flac', 'aac'],
]

/** Checks the ending too: systems give different MIME types to the same file, and none to many. */
export const isSupportedFileType = ({ name, type }: Pick<File, 'name' | 'type'>): boolean =>
  supportFileTypes.includes(type) || DROPPED_ENDINGS.some((ending) => name.toLowerCase().endsWith(ending))

/** Goes by the ending only, because an EPUB book is a zip file too. */
export const isArchive = (name: string): boolean => name.toLowerCase().endsWith('.zip')
