// Ready-made descriptions of voices, each in the language of the voice.
import type { TextPair } from '../../../common/texts'
import { resolveVoiceCloneAssetLanguageFromLocale, type VoiceLanguage } from '../voice-assets'

/**
 * The two kinds of text follow different languages: `label` is translated for the reader of the
 * page, while a description is picked by the language of the voice.
 */
export interface VoicePreset {
  /**
   * Serves as the value in the preset list and as the key for the lookup below. It must be unique,
   * since the lookup stops at the first match.
   */
  id: string
  label: TextPair
  /**
   * The Record type demands a text for each voice language. A language added to VoiceLanguage
   * therefore fails to compile until each preset has a description for it.
   */
  descriptions: Record<VoiceLanguage, string>
}

/**
 * The form lists the presets in this order. Within an entry the descriptions are versions of one
 * voice, so a change to one of them usually concerns the others too.
 */
export const VOICE_DESIGN_PRESET_PROMPTS: VoicePreset[] = [
  {
    id: 'official-spoiled-girl',
    label: ['sivu1946', '撒娇少女'],
    descriptions: {
      zh: '稚嫩的少女声音，喜欢撒娇，语气甜美俏皮，尾音微微上扬，带一点点刻意的可爱。',
      'zh-TW': '稚嫩的少女聲音，喜歡撒嬌，語氣甜美俏皮，尾音微微上揚，帶一點點刻意的可愛。',
      en: 'A childish young girl who loves to be spoiled: sweet, playful and just a little affected.',
      ja: '甘えん坊な幼い少女の声。甘くいたずらっぽく、語尾が少し上がり、ほんの少しわざとらしい可愛さがある。',
      ko: '응석 부리기를 좋아하는 앳된 소녀의 목소리로, 달콤하고 장난스러우며 살짝 꾸민 듯한 귀여움이 있다.',
      yue: '好稚嫩嘅少女聲，鍾意扭計撒嬌，語氣甜美調皮，尾音微微向上，帶少少刻意嘅可愛。',
    },
  },
  {
    id: 'official-panic-tone',
    label: ['sivu1947', '惊慌语气'],
    descriptions: {
      zh: '难以置信的语气，夹杂着一丝惊慌，呼吸略显急促，但吐字依然清楚，情绪鲜明。',
      'zh-TW': '難以置信的語氣，夾雜著一絲驚慌，呼吸略顯急促，但咬字依然清楚，情緒鮮明。',
      en: 'An incredulous tone with a hint of panic; the words stay clear, the emotion is plain to hear.',
      ja: '信じられないという口調に、かすかな動揺がにじむ。息は少し速いが、言葉ははっきりしていて感情がよく伝わる。',
      ko: '믿기지 않는다는 말투에 당황한 기색이 살짝 섞여 있지만, 발음은 또렷하고 감정이 분명하게 드러난다.',
      yue: '唔敢相信嘅語氣，帶住少少驚慌，呼吸有啲急，但係咬字依然清楚，情緒好鮮明。',
    },
  },
  {
    id: 'official-warm-companion',
    label: ['sivu1948', '温柔陪伴'],
    descriptions: {
      zh: '温暖柔和的年轻女声，语速放松平稳，气息轻柔，像朋友在身边静静陪伴。',
      'zh-TW': '溫暖柔和的年輕女聲，語速放鬆平穩，氣息輕柔，像朋友在身邊靜靜陪伴。',
      en: 'A warm, gentle young woman, relaxed and steady, with soft breath, like a friend beside you.',
      ja: '温かく柔らかな若い女性の声。ゆったりと落ち着いた話し方で息づかいは軽く、友人がそばにいるように感じられる。',
      ko: '따뜻하고 부드러운 젊은 여성의 목소리로, 편안하고 안정된 속도와 가벼운 숨결이 곁에 있는 친구처럼 느껴진다.',
      yue: '溫暖柔和嘅後生女聲，講嘢放鬆平穩，氣息輕柔，好似朋友喺身邊靜靜陪住你。',
    },
  },
  {
    id: 'official-deep-narrator',
    label: ['sivu1949', '沉稳低音'],
    descriptions: {
      zh: '成熟的男声，音色低沉醇厚，节奏从容不迫，像一位值得信赖的讲述者。',
      'zh-TW': '成熟的男聲，音色低沉醇厚，節奏從容不迫，像一位值得信賴的講述者。',
      en: 'A mature man with a low, mellow voice and calm pacing, like a narrator one can rely on.',
      ja: '低くまろやかな響きを持つ成熟した男性の声。落ち着いたテンポで、信頼できる語り手のように話す。',
      ko: '낮고 그윽한 음색의 성숙한 남성 목소리로, 차분한 속도로 말하며 믿음직한 해설자처럼 들린다.',
      yue: '成熟嘅男聲，音色低沉醇厚，節奏從容，好似一位信得過嘅講故佬。',
    },
  },
  {
    id: 'official-bright-youth',
    label: ['sivu1950', '明亮少年'],
    descriptions: {
      zh: '明亮有活力的少年声音，咬字清脆，节奏轻快，充满清新的朝气。',
      'zh-TW': '明亮有活力的少年聲音，咬字清脆，節奏輕快，充滿清新的朝氣。',
      en: 'A bright, energetic young voice with crisp articulation, a lively pace and a fresh, youthful quality.',
      ja: '明るく元気な少年の声。歯切れがよくテンポも軽快で、さわやかな若々しさにあふれている。',
      ko: '밝고 활기찬 소년의 목소리로, 발음이 또렷하고 속도가 경쾌하며 싱그러운 젊음이 느껴진다.',
      yue: '明亮又有活力嘅少年聲，咬字爽脆，節奏輕快，充滿清新嘅朝氣。',
    },
  },
]

/** Returns "" for an unknown preset. */
export function getVoiceDesignPresetPrompt(id: string, language: string): string {
  // An unknown id leaves `preset` undefined, and the `?.` below then skips the descriptions and
  // falls through to the empty text.
  const preset = VOICE_DESIGN_PRESET_PROMPTS.find((one) => one.id === id)
  // `language` may be any string, so it is first resolved to one of the keys of `descriptions`. If
  // it resolves to "ja", the id "official-panic-tone" gives the Japanese text of that preset.
  return preset?.descriptions[resolveVoiceCloneAssetLanguageFromLocale(language)] ?? ''
}
