// The answers of the stand-in service to requests to translate. They aren't real translations: see `translate`.

const samples = {
  chinese: '图书馆在清晨开门，人们来这里读书。鲸鱼游过安静的海洋，研究者记录它们的歌声。',
  german: 'Die Bibliothek öffnet frühmorgens, und Übersetzungswissenschaftler kommen hierher, um zu lesen. ',
  arabic: 'تفتح المكتبة أبوابها في الصباح الباكر، ويأتي الناس إلى هنا لقراءة الكتب. ',
}
/** The length of a translation for each character of English, about as with real ones. */
const lengthFactors = { chinese: 0.33, german: 1.2, arabic: 0.95 }
const FORMULA_MARK = /(\{v\d+\})/

/** Returns the items of a request to translate, or undefined for any other request. */
export function itemsToTranslate({ messages = [] }) {
  const content = messages.at(-1)?.content
  const input =
    typeof content === 'string' && /^Translate the `text` field[\s\S]*\nInput:\n(.*)$/s.exec(content)
  return input ? JSON.parse(input[1]) : undefined
}

/** How often each text was answered in full. */
export const translatedCounts = new Map()

/** A model's name may join several behaviours with "+". Returns the number that ends the named one, or undefined. */
export function behaviourOf(model, name) {
  const part = model.split('+').find((one) => one.startsWith(`${name}-`))
  return part && Number(part.slice(name.length + 1))
}

/** Yields the reply item by item. An item is counted when the next piece is asked for, that is once it was sent. */
export function* translationPieces(model, items) {
  const [language] = model.split('+')
  const answered = items.filter(({ index }) => index !== behaviourOf(model, 'leave-out'))
  let room = (behaviourOf(model, 'cut-at') ?? Number.POSITIVE_INFINITY) - 1
  yield '['
  for (const [position, { index, text }] of answered.entries()) {
    const piece = (position ? ',' : '') + JSON.stringify({ index, text: translate(language, text) })
    yield piece.slice(0, room)
    room -= piece.length
    if (room < 0) return
    translatedCounts.set(text, (translatedCounts.get(text) ?? 0) + 1)
  }
  yield ']'
}

/** Returns the reply to a request for a glossary, or undefined for any other request. */
export function glossaryReply({ messages = [] }) {
  const content = messages.at(-1)?.content
  if (typeof content !== 'string' || !content.startsWith('You are building a glossary')) return undefined
  return '[{"source":"whale","target":"鲸","note":"the animal"},{"source":"cache","target":"缓存"}]'
}

/**
 * The models "chinese", "german" and "arabic" repeat a sentence of that language and keep the marks of formulas.
 * All others put "译：" before the text, so that a test recognises the text that was translated.
 */
function translate(model, text) {
  const sample = samples[model]
  if (!sample) return `译：${text}`
  const fill = (part) => {
    const length = Math.ceil(part.length * lengthFactors[model])
    return sample.repeat(Math.ceil(length / sample.length)).slice(0, length)
  }
  const parts = text.split(FORMULA_MARK).map((part) => (FORMULA_MARK.test(part) ? part : fill(part)))
  return parts.join(model === 'chinese' ? '' : ' ').trim()
}
