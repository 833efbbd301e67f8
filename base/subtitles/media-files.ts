// Recognises recordings by their extensions.

export const MEDIA_VIDEO_EXTENSIONS = ['.mp4', '.avi', '.mov', '.wmv', '.flv', '.mkv', '.webm']
export const MEDIA_AUDIO_EXTENSIONS = ['.mp3', '.wav', '.ogg', '.aac', '.m4a', '.flac', '.wma']

interface NamedFile {
  ext?: string
  path?: string
}

/** Returns ".mp4" for "MP4". */
export function normalizeMediaExtension(extension = ''): string {
  // A blank extension stays empty instead of becoming ".", and " .MKV " gives ".mkv".
  const name = extension.trim().toLowerCase()
  return !name || name.startsWith('.') ? name : `.${name}`
}

export const isVideoMediaFile = (file?: NamedFile | null) => hasExtension(file, MEDIA_VIDEO_EXTENSIONS)
export const isAudioMediaFile = (file?: NamedFile | null) => hasExtension(file, MEDIA_AUDIO_EXTENSIONS)
export const isMediaSubtitleFile = (file?: NamedFile | null) =>
  isVideoMediaFile(file) || isAudioMediaFile(file)

/**
 * Either the extension or the end of the path is enough, so a file with an empty `ext` and the
 * path "A/Talk.MP3" still counts as audio. Without a file or with neither field, the result is
 * false.
 */
function hasExtension(file: NamedFile | null | undefined, extensions: string[]): boolean {
  if (!file) return false
  const path = file.path?.toLowerCase() ?? ''
  return (
    extensions.includes(normalizeMediaExtension(file.ext)) ||
    extensions.some((ending) => path.endsWith(ending))
  )
}
