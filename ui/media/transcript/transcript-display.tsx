import type { Playback } from '../player/playback'
import type { MediaSubtitleSession } from '../session/media-subtitle-session'

export interface TranscriptDisplayProps {
  session: MediaSubtitleSession
  /** Tells the time, and seeks. */
  playback: Playback
}

/** The transcript below the player. It takes the height that the player leaves. */
export const TranscriptDisplay = (_props: TranscriptDisplayProps) => null
