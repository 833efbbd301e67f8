// Which files the library takes in.
import { supportFileTypes } from '../../common/file-types'

const DROPPED_ENDINGS = [
  ...['.epub', '.json', '.pdf', '.docx', '.md', '.zip'],
  ...['.mp4', '.avi', '.mov', '.wmv', '.flv', '.mkv', '.webm'],
  ...['.mp3', '.wav', '.ogg', '.m4a', '.flac', '.aac'],
]

/** For the open dialog. */
export const IMPORT_EXTENSIONS = [
  ...['docx', 'epub', 'pdf', 'zip', 'json', 'md', 'mp4', 'avi', 'mov', 'wmv', 'flv', 'mkv', 'webm'],
  ...['mp3', 'wav', 'ogg', 'm4a', 'flac', 'aac'],
]

/** Systems differ in the types that they give to the same file, and give none to many. */
export const isSupportedFileType = ({ name, type }: Pick<File, 'name' | 'type'>): boolean =>
  supportFileTypes.includes(type) || DROPPED_ENDINGS.some((ending) => name.toLowerCase().endsWith(ending))

/** An EPUB is a zip file too, but a document. */
export const isArchive = (name: string): boolean => name.toLowerCase().endsWith('.zip')
