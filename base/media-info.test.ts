/*
 * Gives `summarizeMediaInfo` one record with long, malformed and unknown fields and checks what is
 * left of it.
 */
import { expect, test } from 'vitest'
import { summarizeMediaInfo } from './media-info'

test('long lists of a video are summed up, and unknown fields are left out', () => {
  // The second "vtt" must go before the list is cut to three, or "ttml" would be missing below.
  const tracks = ['vtt', 'vtt', 'srt', 'ttml', 'json3'].map((ext) => ({ ext }))
  const kept = summarizeMediaInfo({
    title: ' A \n talk ',
    duration: 'long',
    tags: ['', 'optics'],
    subtitles: Object.fromEntries(Array.from({ length: 25 }, (_, index) => [`l${index}`, tracks])),
    chapters: [{ title: 'Start', start_time: 'soon', end_time: 5 }],
    cookies: 'secret',
  })
  expect(kept).toMatchObject({ title: 'A talk', duration: 0, tags: ['optics'], description: '' })
  expect(kept).not.toHaveProperty('cookies')
  expect(kept.subtitles).toMatchObject({ languageCount: 25, truncated: true, languages: { length: 20 } })
  expect(kept).toHaveProperty('subtitles.languages.0', {
    code: 'l0',
    name: 'l0',
    formats: ['vtt', 'srt', 'ttml'],
  })
  // `toEqual` ignores keys that are undefined, so the unusable `start_time` needn't be listed.
  expect(kept.chapters).toEqual({ count: 1, items: [{ title: 'Start', end_time: 5 }], truncated: false })
})
