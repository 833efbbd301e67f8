// The voices of the catalogue's speech plugins.
import { upperFirst } from 'es-toolkit'
import { eachInterfaceLanguage, type InterfaceLanguage } from '../../../base/interface-languages'
import type { PluginVoice } from '../../../bridge/plugins'

/**
 * These symbols are the values of a voice's `gender` field, so a changed symbol changes the data
 * and not just its display.
 */
const FEMALE = '♀'
const MALE = '♂'

/** Labels for a voice that isn't simply called by its name. Languages without a label use the English one. */
type Labels = Partial<Record<'label' | InterfaceLanguage, string>>

/**
 * Builds a voice whose `labelLangs` has a text for each interface language, however few labels are
 * given.
 */
function voice(
  value: string,
  name: string,
  language: string,
  gender: string,
  labels: Labels = {},
): PluginVoice {
  // `en` has to be read before `label`, whose default it is. For Maria, `{ en: 'María' }` makes
  // both of them and the label in each language `María`. For Nanami, `label` is 七海 while `en`
  // falls back to the name, so languages without a label of their own show `Nanami`.
  const { en = name, label = en } = labels
  const labelLangs = eachInterfaceLanguage((code) => labels[code] ?? en)
  return { value, label, labelLangs, language, gender }
}

/**
 * The lists below start and end with a line break. Without the trim, the split would yield an
 * empty word at both ends, and each would become a voice.
 */
const words = (text: string) => text.trim().split(/\s+/)

/**
 * The keys limit the languages that a sampled voice can have. Cantonese has a text of its own,
 * apart from the Chinese one.
 */
const SAMPLE_TEXTS = {
  en: 'Sound brings warmth to every creative work. With careful, professional recording we capture each detail and every shade of feeling, so that your narration, your promotion and your storytelling all find the voice that they deserve.',
  zh: '声音，让每一份创作更有温度。我们用专业而细致的录制，捕捉每一个细节与每一分情感，为你的旁白、宣传和故事讲述增添光彩。',
  yue: '聲音，令每一份創作更有溫度。我哋用專業又細緻嘅錄製，捕捉每一個細節同每一分感情，為你嘅旁白、宣傳同講故事增添光彩。',
  ja: '音は、あらゆる創作にぬくもりを与えてくれます。私たちは丁寧でプロフェッショナルな収録によって、細かなニュアンスや感情のひとつひとつを捉え、ナレーションやプロモーション、物語の朗読にふさわしい声をお届けします。',
  ko: '소리는 모든 창작에 따뜻함을 더합니다. 저희는 세심하고 전문적인 녹음으로 작은 디테일과 감정 하나하나를 담아, 내레이션과 홍보, 스토리텔링에 꼭 맞는 목소리를 전해 드립니다.',
}

/**
 * Adds the sample text of the voice's language as `refText`. A voice in a language without a
 * sample text is a type error here, whereas `voice` takes any string.
 */
const sampledVoice = (
  value: string,
  name: string,
  language: keyof typeof SAMPLE_TEXTS,
  gender: string,
  labels?: Labels,
): PluginVoice => ({ ...voice(value, name, language, gender, labels), refText: SAMPLE_TEXTS[language] })

/**
 * The value and the shown name are independent: `dylan` appears as Xiao Dong in English and as 晓东
 * in simplified Chinese.
 */
export const qwen3Voices = [
  sampledVoice('ryan', 'Ryan', 'en', MALE),
  sampledVoice('aiden', 'Aiden', 'en', MALE),
  sampledVoice('vivian', 'Vivian', 'en', FEMALE),
  sampledVoice('serena', 'Serena', 'zh', FEMALE, { label: '苏瑶', zh: '苏瑶', zh_tw: '蘇瑤' }),
  sampledVoice('uncle_fu', 'Uncle Fu', 'zh', MALE, { label: '福伯', zh: '福伯', zh_tw: '福伯' }),
  sampledVoice('dylan', 'Xiao Dong', 'zh', MALE, { label: '晓东', zh: '晓东', zh_tw: '曉東' }),
  sampledVoice('eric', 'Cheng Chuan', 'yue', MALE, { label: '程川', zh: '程川', zh_tw: '程川' }),
  sampledVoice('ono_anna', 'Ono Anna', 'ja', FEMALE, {
    label: '小野杏',
    zh: '小野杏',
    zh_tw: '小野杏',
    ja: '小野杏',
  }),
  sampledVoice('sohee', 'Sohee', 'ko', FEMALE),
]

/** The second letter of a value stands for the gender. */
export const kokoroVoices = words(`
  af_alloy af_aoede af_bella af_heart af_jessica af_kore af_nicole af_nova af_river af_sarah af_sky
  am_adam am_echo am_eric am_fenrir am_liam am_michael am_onyx am_puck am_santa bf_alice bf_emma
  bf_isabella bf_lily bm_daniel bm_fable bm_george bm_lewis
`).map((value) => voice(value, upperFirst(value.slice(3)), 'en', value[1] === 'f' ? FEMALE : MALE))

/**
 * The keys are the last parts of the ids below, spelled as they are there and so without accents.
 * A name that isn't listed gives undefined at run time, though the type doesn't say so, and
 * `voice` then falls back to the name.
 */
const MICROSOFT_LABELS: Record<string, Labels> = {
  Xiaobei: { label: '晓北', zh: '晓北', zh_tw: '曉北' },
  Xiaoni: { label: '晓妮', zh: '晓妮', zh_tw: '曉妮' },
  Xiaoxiao: { label: '晓晓', zh: '晓晓', zh_tw: '曉曉' },
  Xiaoyi: { label: '晓伊', zh: '晓伊', zh_tw: '曉伊' },
  Yunjian: { label: '云健', zh: '云健', zh_tw: '雲健' },
  Yunxia: { label: '云夏', zh: '云夏', zh_tw: '雲夏' },
  Yunxi: { label: '云希', zh: '云希', zh_tw: '雲希' },
  Yunyang: { label: '云扬', zh: '云扬', zh_tw: '雲揚' },
  HiuGaai: { label: '曉佳', zh: '晓佳', zh_tw: '曉佳' },
  HiuMaan: { label: '曉曼', zh: '晓曼', zh_tw: '曉曼' },
  WanLung: { label: '雲龍', zh: '云龙', zh_tw: '雲龍' },
  HsiaoChen: { label: '曉臻', zh: '晓臻', zh_tw: '曉臻' },
  HsiaoYu: { label: '曉雨', zh: '晓雨', zh_tw: '曉雨' },
  YunJhe: { label: '雲哲', zh: '云哲', zh_tw: '雲哲' },
  Maria: { en: 'María' },
  Alvaro: { en: 'Álvaro' },
  Andres: { en: 'Andrés' },
  Victor: { en: 'Víctor' },
  Sebastian: { en: 'Sebastián' },
  Nanami: { label: '七海', zh: '七海', zh_tw: '七海', ja: '七海' },
  InJoon: { label: '인준', zh: '인준', zh_tw: '인준' },
  SunHi: { label: '선히', zh: '선히', zh_tw: '선히' },
}

/**
 * The ids lack the ending `Neural`, which `microsoftVoice` appends. They don't tell the gender, so
 * the list that holds an id decides it.
 */
const MICROSOFT_FEMALE = words(`
  zh-CN-liaoning-Xiaobei zh-CN-shaanxi-Xiaoni zh-CN-Xiaoxiao zh-CN-Xiaoyi zh-HK-HiuGaai zh-HK-HiuMaan
  zh-TW-HsiaoChen zh-TW-HsiaoYu de-AT-Ingrid de-CH-Leni de-DE-Amala de-DE-Katja en-AU-Natasha
  en-CA-Clara en-GB-Libby en-GB-Maisie en-GB-Sonia en-HK-Yan en-IE-Emily en-IN-Neerja en-NG-Ezinne
  en-NZ-Molly en-PH-Rosa en-SG-Luna en-TZ-Imani en-US-Aria en-US-Michelle en-ZA-Leah es-AR-Elena
  es-BO-Sofia es-CL-Catalina es-CO-Salome es-CR-Maria es-CU-Belkys es-ES-Elvira es-GQ-Teresa es-GT-Marta
  es-MX-Dalia es-NI-Yolanda es-PA-Margarita es-PE-Camila es-PR-Karina es-PY-Tania es-SV-Lorena
  es-UY-Valentina ja-JP-Nanami ko-KR-SunHi
`)

/**
 * An id belongs in just one of the two lists; in both it would yield two voices with the same
 * value.
 */
const MICROSOFT_MALE = words(`
  zh-CN-Yunjian zh-CN-Yunxia zh-CN-Yunxi zh-CN-Yunyang zh-HK-WanLung zh-TW-YunJhe de-AT-Jonas de-CH-Jan
  de-DE-Conrad en-AU-William en-CA-Liam en-GB-Ryan en-GB-Thomas en-HK-Sam en-IE-Connor en-IN-Prabhat
  en-KE-Chilemba en-NG-Abeo en-NZ-Mitchell en-PH-James en-SG-Wayne en-TZ-Elimu en-US-Christopher
  en-US-Roger en-US-Steffan en-ZA-Luke es-AR-Tomas es-BO-Marcelo es-CL-Lorenzo es-CO-Gonzalo es-CR-Juan
  es-DO-Emilio es-EC-Luis es-ES-Alvaro es-GQ-Javier es-GT-Andres es-HN-Carlos es-NI-Federico
  es-PA-Roberto es-PE-Alex es-PR-Victor es-PY-Mario es-SV-Rodrigo es-UY-Mateo es-VE-Sebastian
  ko-KR-InJoon
`)

function microsoftVoice(id: string, gender: string): PluginVoice {
  // The name follows the last hyphen, not the second one, because some ids name a region as well:
  // `zh-CN-liaoning-Xiaobei` gives `Xiaobei`.
  const name = id.slice(id.lastIndexOf('-') + 1)
  // The language is only the part before the first hyphen. Voices of `zh-CN`, `zh-HK` and `zh-TW`
  // therefore all get `zh`, and the country remains visible only in the value.
  return voice(`${id}Neural`, name, id.slice(0, id.indexOf('-')), gender, MICROSOFT_LABELS[name])
}

/**
 * Keeps the order of the lists, with the female voices of all languages before the male ones.
 */
export const microsoftVoices = [
  ...MICROSOFT_FEMALE.map((id) => microsoftVoice(id, FEMALE)),
  ...MICROSOFT_MALE.map((id) => microsoftVoice(id, MALE)),
]
