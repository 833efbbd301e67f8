/**
 * MIME types of dropped files that can be imported. Browsers report sounds as "audio/…"; their file extension is checked
 * instead.
 */
export const supportFileTypes = [
  'application/epub+zip',
  'application/json',
  'application/pdf',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  'text/plain',
  'application/zip',
  'video/mp4',
  'video/avi',
  'video/mov',
  'video/wmv',
  'video/flv',
  'video/mkv',
  'video/webm',
  'video/mp3',
  'video/wav',
  'video/ogg',
  'video/m4a',
  'video/flac',
  'video/aac',
]
