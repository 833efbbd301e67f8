// Passes a file to ffmpeg and ffprobe. A playlist with the ending of a film could make them read other files or request
// addresses, so they may only read formats that contain their own pictures and sounds.

const FORMATS = [
  'aac,ac3,aiff,amr,ape,asf,au,avi,caf,dts,eac3,flac,flv,gif,matroska,mov,mp3,mpeg,mpegts,mpegvideo,mxf,nut,ogg,rm',
  'truehd,tta,voc,w64,wav,webm,wv,bmp_pipe,jpeg_pipe,png_pipe,webp_pipe',
].join(',')

/**
 * The options for a sound that is read without its picture. The filter fills a late start and gaps with silence, so that
 * the times are those of the film.
 */
export const SOUND_IN_TIME: readonly string[] = ['-vn', '-af', 'aresample=async=1:first_pts=0']

/** The arguments for one file. The path must be absolute, or ffmpeg may take its beginning for a protocol. */
export const mediaInput = (path: string): string[] => [
  ...['-protocol_whitelist', 'file', '-format_whitelist', FORMATS],
  ...['-i', path],
]
