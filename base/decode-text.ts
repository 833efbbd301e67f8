// Text files say nowhere in which encoding they are written, so it is told by their bytes.
import { CodedError } from './errors/coded-error'

const BYTE_ORDER_MARKS = [
  { mark: [0xff, 0xfe], encoding: 'utf-16le' },
  { mark: [0xfe, 0xff], encoding: 'utf-16be' },
]

/**
 * What most characters are that aren't ASCII, if the encoding is the right one. Read in a wrong one, a text consists of
 * rare characters. Where two fit as well, the earlier one is taken.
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
  'windows-1252': /(?:[ß-öø-ÿ](?=[a-z])|(?<=[a-z])[ß-öø-ÿ]|[’“”„–—…«»°£€©®])/gi,
}

const SAMPLE_BYTES = 100_000
const MAX_DAMAGED_SHARE = 0.1
const MAX_NULL_SHARE = 0.01

/** Throws for bytes that are no text. */
export function decodeText(bytes: Uint8Array): string {
  const sample = bytes.subarray(0, SAMPLE_BYTES)
  const encoding = encodingOf(sample)
  if (
    !encoding.startsWith('utf-16') &&
    sample.filter((byte) => !byte).length > sample.length * MAX_NULL_SHARE
  )
    throw new CodedError('fileWithoutText', {})
  return decode(bytes, encoding)
}

function encodingOf(sample: Uint8Array): string {
  const marked = BYTE_ORDER_MARKS.find(({ mark }) => mark.every((byte, at) => sample[at] === byte))
  if (marked) return marked.encoding
  return unmarkedUtf16(sample) ?? (isUtf8(sample) ? 'utf-8' : likeliestOf(sample))
}

/** Every other byte of Latin letters is 0 in it. */
function unmarkedUtf16(sample: Uint8Array): string | undefined {
  const nulls = [0, 1].map((parity) => sample.filter((byte, at) => !byte && at % 2 === parity).length)
  const [even = 0, odd = 0] = nulls
  if (Math.max(even, odd) < sample.length / 5 || Math.min(even, odd) > Math.max(even, odd) / 10)
    return undefined
  return odd > even ? 'utf-16le' : 'utf-16be'
}

/** Also when some characters are damaged, as after a careless cut. */
function isUtf8(sample: Uint8Array): boolean {
  const text = decode(sample, 'utf-8')
  const damaged = text.split('\ufffd').length - 1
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

/** As a stream, since a sample may end within a character. Without that, Node.js takes windows-1252 for ISO 8859-1. */
const decode = (bytes: Uint8Array, encoding: string) =>
  new TextDecoder(encoding).decode(bytes, { stream: true })

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are ASCII too
const countSpecial = (text: string) => text.replace(/[\x00-\x7f]/g, '').length
