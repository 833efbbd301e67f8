/*
 * Checks the decisions that come before an export, without running ffmpeg: how the subtitles are
 * drawn, which encoders are tried, what happens to each sound track, and how ffmpeg's listings are
 * read.
 */
import { expect, test } from 'vitest'
import { prepareExportRenderProps } from '../render-props'
import { parseListing } from './capabilities'
import { chooseAudioEncoding, getEncoderProfiles } from './encoding-plan'
import { chooseExportStrategy } from './strategy'

/**
 * The names count as encoders and filters alike, which does no harm because the functions called
 * with them look at only one of the two sets.
 */
const capabilities = (...names: string[]) => ({ encoders: new Set(names), filters: new Set(names) })

// 80 and 81 cues lie on both sides of the limit for plain subtitles in quality mode. Two languages
// are refused although the `ass` filter is there.
test.each([
  ['a box', { backgroundOpacity: 0.3 }, 'original', 100, 'fast', 'overlay ass', 'sharp-overlay'],
  ['few cues', { backgroundOpacity: 0 }, 'original', 80, 'quality', 'overlay ass', 'sharp-overlay'],
  ['many cues', { backgroundOpacity: 0 }, 'original', 81, 'quality', 'overlay ass', 'ass-native'],
  ['two languages', {}, 'bilingual', 1, 'fast', 'ass', 'ffmpeg-unavailable'],
  ['no filter', {}, 'original', 1, 'fast', '', 'ffmpeg-unavailable'],
] as const)('%s', (_, subtitleStyle, subtitleMode, count, mode, filters, strategy) => {
  const transcriptItems = Array(count).fill({ start: 0, end: 1, text: 'x' })
  const props = prepareExportRenderProps({
    src: '',
    isAudio: false,
    subtitleStyle,
    subtitleMode,
    transcriptItems,
  })
  expect(chooseExportStrategy(props, mode, capabilities(...filters.split(' '))).strategy).toBe(strategy)
})

test('listings are read whatever the width of their flags', () => {
  // Holds a legend row, a dividing line, and flags of six and of two characters.
  const listing = ' V..... = Video\n ------\n V....D libx264    H.264\n .. overlay   VV->V  Overlay\n'
  expect([...parseListing(listing)]).toEqual(['libx264', 'overlay'])
})

test('hardware is tried first only for speed, and each sound track is copied or not by itself', () => {
  const found = capabilities('libx264', 'h264_nvenc')
  const idsOf = (mode: 'fast' | 'quality') => getEncoderProfiles(mode, found).map(({ id }) => id)
  expect(idsOf('fast')).toEqual(['nvenc-fast', 'libx264-fast'])
  expect(idsOf('quality')).toEqual(['libx264-quality', 'nvenc-quality'])
  // Opus is not among the copied codecs. `aac_at` is not in the set, so macOS gives the same
  // result.
  expect(chooseAudioEncoding(['aac', 'opus'], 'fast', found).join(' ')).toBe(
    '-c:a:0 copy -c:a:1 aac -b:a:1 192k',
  )
})
