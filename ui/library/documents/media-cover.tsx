/*
 * Draws the cover of a recording in landscape format. The address from `coverAddress` goes to
 * `CoverPicture`, which falls back to the drawn strokes if it is empty or fails to load. The
 * strokes are computed from the file's id alone, so nothing has to be stored for them.
 */
import { observer } from 'mobx-react-lite'
import { hashCode } from '../../common/ids'
import { useStores } from '../../common/inject'
import type { LibraryFileRecord } from '../../common/types'
import { CoverPicture } from './cover-picture'
import { coverAddress } from './document-cover'
import css from './document-cover.module.css'

interface MediaCoverProps {
  file: LibraryFileRecord
}

/** Shows a still of the film or, without one, a decorative waveform. */
export const MediaCover = observer(function MediaCover({ file }: MediaCoverProps) {
  const { workspaceStore } = useStores()
  return (
    <CoverPicture className={css.still} address={coverAddress(file, workspaceStore)}>
      <SoundStrokes seed={hashCode(file.fileId) % 100} />
    </CoverPicture>
  )
})

/**
 * The x positions run from 28 to 28 + 33 * 8 = 292, inside the 320 units of the view box.
 */
const STROKES = Array.from({ length: 34 }, (_, stroke) => 28 + stroke * 8)

/** The waveform depends only on `seed`, so that each recording keeps its own. */
function SoundStrokes({ seed }: { seed: number }) {
  const strokes = STROKES.map((x) => {
    // The product of sine and cosine lies between 0 and 1 without its sign, so `half` is 4 to 25.
    // Around the middle line at 90, a stroke reaches at most from 65 to 115.
    const half = 4 + 21 * Math.abs(Math.sin(x * (0.1 + seed * 0.009) + seed) * Math.cos(x * 0.024 + seed))
    return `M${x} ${(90 - half).toFixed(1)}V${(90 + half).toFixed(1)}`
  })
  return (
    <svg className={css.still} viewBox="0 0 320 180" aria-hidden="true">
      <path d={strokes.join('')} stroke="var(--ink-soft)" strokeWidth="3" strokeLinecap="round" />
    </svg>
  )
}
