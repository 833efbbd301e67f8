/*
 * Checks what the remover writes when it takes one glyph out of a content stream. Each case goes
 * through a helper that pairs the stream with a single hand-made run and returns the new stream
 * with its whitespace collapsed. Cases that show the run keep "a" and "b" and get a gap in place
 * of "x".
 */
import { PDFDocument, PDFRawStream } from '@cantoo/pdf-lib'
import { expect, test } from 'vitest'
import { IDENTITY } from '../../common/pages/content/operators'
import type { DrawnGlyph, TextRun } from '../../common/pages/model'
import { TextRemover } from './text-remover'

/** Removes the letter x from a stream that shows "axb" once, at the origin. */
async function withoutX(content: string) {
  const { context } = await PDFDocument.create()
  // Nine zero bytes are no valid Flate data, so decoding this form fails and its `Do` has to come
  // through unchanged.
  const damaged = PDFRawStream.of(context.obj({ Subtype: 'Form', Filter: 'FlateDecode' }), new Uint8Array(9))
  const run = { origin: [0, 0], parts: [] } as unknown as TextRun
  const glyphs = [...'axb'].map(
    (text): DrawnGlyph => ({
      text,
      code: text.charCodeAt(0),
      matrix: IDENTITY,
      width: 0.5,
      advance: 500,
      run,
    }),
  )
  // The glyphs refer to their run, so its parts can only be filled in once they exist. The remover
  // compares glyphs by identity, so the set below must hold these same objects.
  run.parts = glyphs
  const remover = new TextRemover(context, { runs: [run], glyphs: new Set(glyphs.slice(1, 2)), rules: [] })
  return remover
    .rewritePage(context.flateStream(content), context.obj({ XObject: { Fm: damaged } }))
    .replace(/\s+/g, ' ')
    .trim()
}

// The advance of 500 becomes -500 because TJ subtracts its numbers. Six bytes for three glyphs
// give four hex digits each, three bytes give two. In "text elsewhere" the first text starts at
// (9, 9), too far from the run's origin to be paired with it.
test.each([
  ['one byte for each glyph', '(a\\170b) Tj', '[<61> -500 <62>] TJ'],
  ['two bytes for each glyph', '<006100780062> Tj', '[<0061> -500 <0062>] TJ'],
  ['spacing set by the operator', '1 2 (axb) "', '1 Tw 2 Tc T* [<61> -500 <62>] TJ'],
  [
    'text elsewhere',
    'q 1 0 0 1 9 9 cm (a (Q) \\) b) Tj Q (axb) Tj',
    'q 1 0 0 1 9 9 cm (a (Q) \\) b) Tj Q [<61> -500 <62>] TJ',
  ],
  ['an inline image', 'BI /W 1 ID (Tj EI (axb) Tj', 'BI /W 1 ID (Tj EI [<61> -500 <62>] TJ'],
  ['a damaged figure', '/Fm Do (axb) Tj', '/Fm Do [<61> -500 <62>] TJ'],
  ['unbalanced states', 'Q q', 'q Q'],
])('rewrites a stream with %s', async (_, content, expected) => {
  expect(await withoutX(content)).toBe(expected)
})
