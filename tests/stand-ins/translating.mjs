// How the stand-in service answers a request to translate. It knows no language: see `translate`.

const samples = {
  chinese: '图书馆在清晨开门，人们来这里读书。鲸鱼游过安静的海洋，研究者记录它们的歌声。',
  german: 'Die Bibliothek öffnet frühmorgens, und Übersetzungswissenschaftler kommen hierher, um zu lesen. ',
  arabic: 'تفتح المكتبة أبوابها في الصباح الباكر، ويأتي الناس إلى هنا لقراءة الكتب. ',
}
/** About as long as real translations from English are. */
const lengthFactors = { chinese: 0.33, german: 1.2, arabic: 0.95 }
const FORMULA_MARK = /(\{v\d+\})/

/** Returns the items of a request to translate, or undefined for any other request. */
export function itemsToTranslate({ messages = [] }) {
  const content = messages.at(-1)?.content
  const input =
    typeof content === 'string' && /^Translate the `text` field[\s\S]*\nInput:\n(.*)$/s.exec(content)
  return input ? JSON.parse(input[1]) : undefined
}

export function translationReply(model, items) {
  return JSON.stringify(items.map(({ index, text }) => ({ index, text: translate(model, text) })))
}

/**
 * The models "chinese", "german" and "arabic" repeat a sentence of that language and keep the marks of formulas.
 * All others put "译：" before the text, so that a test can tell whose translation it is.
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
