/*
 * Checks an exported file in steps. A missing, empty or unreadable file ends the check with a
 * single warning, while a file that can be probed may collect several. Failures of `stat` and of
 * the probe become warnings, so they don't reject the promise.
 */
import { stat } from 'node:fs/promises'
import type { VideoExportWarning } from '../../../bridge/media-export'
import { probeMedia } from '../probe'

const MIN_TOLERANCE_SECONDS = 1.5

/** Returns the problems that a check of the exported video has found. */
export async function verifyExportOutput(path: string, expectedSeconds = 0): Promise<VideoExportWarning[]> {
  const size = await stat(path).then(
    (stats) => stats.size,
    () => undefined,
  )
  if (size === undefined) return ['output-file-missing']
  if (size === 0) return ['output-file-empty']
  const media = await probeMedia(path).catch(() => undefined)
  if (!media) return ['output-probe-failed']
  // The fixed minimum applies up to 50 seconds; 200 seconds allow a difference of 6.
  const tolerance = Math.max(MIN_TOLERANCE_SECONDS, 0.03 * expectedSeconds)
  // With the default of 0, or without a probed duration, the length isn't judged.
  const hasOtherLength =
    expectedSeconds > 0 &&
    media.duration !== undefined &&
    Math.abs(media.duration - expectedSeconds) > tolerance
  const warnings: VideoExportWarning[] = []
  if (!media.picture) warnings.push('output-missing-video-stream')
  if (hasOtherLength) warnings.push('output-duration-mismatch')
  return warnings
}
