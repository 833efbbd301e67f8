// Text files don't name their encoding, so it is guessed from their bytes.
import { CodedError } from './errors/coded-error'

const BYTE_ORDER_MARKS = [
  { mark: [0xff, 0xfe], encoding: 'utf-16le' },
  { mark: [0xfe, 0xff], encoding: 'utf-16be' },
]

/**
 * The most frequent characters outside ASCII in the texts of each encoding. In a wrong encoding, a text consists of
 * rare characters. If two encodings fit equally well, the earlier one is chosen.
 */
const USUAL_CHARACTERS = {
  gb18030:
    /[的一是不了在人有我他这个们中来上大为和国地到以说时要就出会可也你对生能而子那得于着下自之年过发后作里用道行所然家种事成方多经么去法学如都同现当没动面起看定天分还进好小部其些主样理心她本前开但因只从想实，。、：；？！“”（）《》]/g,
  big5: /[的一是不了在人有我他這個們中來上大為和國地到以說時要就出會可也你對生能而子那得於著下自之年過發後作裡用道行所然家種事成方多經麼去法學如都同現當沒動面起看定天分還進好小部其些主樣理心她本前開但因只從想實，。、：；？！「」（）《》]/g,
  shift_jis: /[\u3040-\u30fe、。「」]/g,
  'euc-jp': /[\u3040-\u30fe、。「」]/g,
  'euc-kr':
    /[이다는에의가을를은고하지로도기사아어인한서리나대자시그라해수일정보전부제스니면만여으것있없었습]/g,
  'windows-1251': /(?:[а-яё](?=[а-яё])|(?<=[а-яё])[а-яё])/g,
  'windows-1252':
    /(?:[ß-öø-ÿ](?=[a-z])|(?<=[a-z])[ß-öø-ÿ]|[’“”„–—…«»°£€©®]|(?<![\u0080-\uffff])(?:[¡-¸º-¿×÷àåé](?=[\s!-?]|$)|µ(?=[glms]\b)))/gi,
}

const SAMPLE_BYTES = 100_000
const MAX_DAMAGED_SHARE = 0.1
const MAX_NULL_SHARE = 0.01

/** Throws when the bytes aren't a text. */
export function decodeText(bytes: Uint8Array): string {
  const encoding = encodingOf(bytes)
  const sample = bytes.subarray(0, SAMPLE_BYTES)
  if (
    !encoding.startsWith('utf-16') &&
    sample.filter((byte) => !byte).length > sample.length * MAX_NULL_SHARE
  )
    throw new CodedError('fileWithoutText', {})
  return decode(bytes, encoding)
}

function encodingOf(bytes: Uint8Array): string {
  const marked = BYTE_ORDER_MARKS.find(({ mark }) => mark.every((byte, at) => bytes[at] === byte))
  if (marked) return marked.encoding
  const utf16 = unmarkedUtf16(bytes.subarray(0, SAMPLE_BYTES))
  if (utf16) return utf16
  if (isValidUtf8(bytes)) return 'utf-8'
  const special = bytes.findIndex((byte) => byte > 0x7f) // What comes before is the same in all encodings.
  const sample = bytes.subarray(Math.max(special - 1, 0), special + SAMPLE_BYTES)
  return isDamagedUtf8(sample) ? 'utf-8' : likeliestOf(sample)
}

/** Recognises UTF-16 without a byte order mark: every second byte of Latin letters is 0. */
function unmarkedUtf16(sample: Uint8Array): string | undefined {
  const nulls = [0, 1].map((parity) => sample.filter((byte, at) => !byte && at % 2 === parity).length)
  const [even = 0, odd = 0] = nulls
  if (Math.max(even, odd) < sample.length / 5 || Math.min(even, odd) > Math.max(even, odd) / 10)
    return undefined
  return odd > even ? 'utf-16le' : 'utf-16be'
}

function isValidUtf8(bytes: Uint8Array): boolean {
  try {
    new TextDecoder('utf-8', { fatal: true }).decode(bytes)
    return true
  } catch {
    return false
  }
}

/** Allows some damaged characters, as in a file that was cut within a character. */
function isDamagedUtf8(sample: Uint8Array): boolean {
  const text = decode(sample, 'utf-8')
  const written = decode(sample, 'windows-1252').split('ï¿½').length // The character for damaged ones, as part of the text.
  const damaged = text.split('\ufffd').length - written
  return damaged <= countSpecial(text) * MAX_DAMAGED_SHARE
}

function likeliestOf(sample: Uint8Array): string {
  const scores = Object.entries(USUAL_CHARACTERS).map(([encoding, usual]) => {
    const text = decode(sample, encoding)
    const damaged = text.split('\ufffd').length - 1
    return { encoding, score: ((text.match(usual)?.length ?? 0) - damaged) / countSpecial(text) }
  })
  return scores.reduce((best, one) => (one.score > best.score ? one : best)).encoding
}

/** Decodes as a stream, because Node.js treats windows-1252 correctly only then. The second call ends the stream. */
function decode(bytes: Uint8Array, encoding: string): string {
  const decoder = new TextDecoder(encoding)
  return decoder.decode(bytes, { stream: true }) + decoder.decode()
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are ASCII too
const countSpecial = (text: string) => text.replace(/[\x00-\x7f]/g, '').length
