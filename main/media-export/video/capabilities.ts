// Finds out which encoders and filters the installed ffmpeg has.
import { appLogger, ffmpeg } from '../../host'

/** Names, as ffmpeg lists them. */
export interface FfmpegCapabilities {
  encoders: ReadonlySet<string>
  filters: ReadonlySet<string>
}

const listings = new Map<string, Promise<ReadonlySet<string>>>()

/** The lists are cached. One that can't be read counts as empty, and is read again at the next call. */
export async function detectFfmpegCapabilities(): Promise<FfmpegCapabilities> {
  const [encoders, filters] = await Promise.all([listNames('-encoders'), listNames('-filters')])
  return { encoders, filters }
}

async function listNames(option: string): Promise<ReadonlySet<string>> {
  const listing = listings.get(option) ?? ffmpeg.run(['-hide_banner', option]).then(parseListing)
  listings.set(option, listing)
  try {
    return await listing
  } catch (error) {
    listings.delete(option)
    appLogger.warn(`Failed to query ffmpeg capabilities with args: -hide_banner ${option}`, error)
    return new Set()
  }
}

/** A row begins with a column of flags, whose width differs between versions. Rows of the legend have "=" behind it. */
export function parseListing(output: Buffer | string): ReadonlySet<string> {
  const rows = String(output).matchAll(/^\s*[A-Za-z.|]{2,6}\s+(?!=)(\S+)/gm)
  return new Set([...rows].map(([, name = '']) => name))
}
