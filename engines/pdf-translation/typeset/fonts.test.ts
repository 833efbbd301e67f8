import { expect, test, vi } from 'vitest'
import { translationLanguages } from '../../../base/translation/languages'
import { chooseFonts } from './fonts'

// Skia falls back through every font of the system, so the only way to lack one is to ask it for another character.
vi.mock('@napi-rs/canvas', async (original) => {
  const library = await original<typeof import('@napi-rs/canvas')>()
  function createCanvas(width: number, height: number) {
    const canvas = library.createCanvas(width, height)
    const context = canvas.getContext('2d')
    const fillText = context.fillText.bind(context)
    context.fillText = (text, x, y) => fillText(text.replace(/\p{sc=Thai}/u, '\u0378'), x, y)
    return { getContext: () => context, data: () => canvas.data() }
  }
  return { GlobalFonts: library.GlobalFonts, createCanvas }
})

test('the fonts of the set-up serve every language, and a language without one is refused', () => {
  for (const language of translationLanguages) {
    if (language.code === 'th') expect(() => chooseFonts(language)).toThrow('no font for Thai')
    else expect(() => chooseFonts(language)).not.toThrow()
  }
})
