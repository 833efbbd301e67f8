// The texts that the user reads aloud for a new voice. Read at an ordinary pace, each lasts at least twenty seconds.

const samples: Record<string, string> = {
  zh: '一个好的声音，能为创作带来温度，也能让听的人愿意停下来，多听一会儿。专业的录音会清楚地留住每一处细节，无论是轻轻的停顿，还是情绪里细小的起伏。有了它，你可以为影片配上旁白，为作品做一段介绍，也可以在安静的夜里，把一个长长的故事慢慢讲完。',
  'zh-TW':
    '一個好的聲音，能為創作帶來溫度，也能讓聽的人願意停下來，多聽一會兒。專業的錄音會清楚地留住每一處細節，無論是輕輕的停頓，還是情緒裡細小的起伏。有了它，你可以為影片配上旁白，為作品做一段介紹，也可以在安靜的夜裡，把一個長長的故事慢慢講完。',
  en: 'A good voice brings warmth to creative work, and makes people stop what they are doing and listen a little longer. A professional recording keeps every detail clear, from the softest pause to the smallest change of feeling. With it you can narrate a film, introduce something that you have made, or tell a long story slowly, to the very end, on a quiet evening at home.',
  ja: '良い声は、作品にぬくもりを与え、聞く人の足を止めて、もう少し聞いていたいと思わせます。丁寧に録音された声は、かすかな間も、感情の小さな揺れも、すべてをはっきりと伝えてくれます。その声があれば、映像に語りを添えたり、自分の作品を紹介したり、静かな夜に、長い物語を最後までゆっくりと語ったりすることができます。',
  ko: '좋은 목소리는 창작에 따뜻함을 더하고, 듣는 사람이 걸음을 멈추고 조금 더 귀를 기울이게 합니다. 전문적인 녹음은 살며시 쉬어 가는 순간부터 감정의 작은 떨림까지 모든 것을 또렷하게 담아냅니다. 그 목소리로 영상에 해설을 입히고, 직접 만든 작품을 소개하고, 조용한 밤에 긴 이야기를 끝까지 천천히 들려줄 수 있습니다.',
  yue: '一把好嘅聲，可以為創作帶嚟溫度，亦都會令聽嘅人停低手上嘅嘢，想聽多一陣。專業嘅錄音會清清楚楚噉留住每個細節，無論係輕輕停一停，定係情緒入面好細微嘅起伏。有咗佢，你可以幫影片配旁白，可以介紹自己嘅作品，亦都可以喺靜靜哋嘅夜晚，慢慢講完一個好長嘅故事。',
}

/** Returns the text in the voice's language, or the Chinese one for an unknown language. */
export function getVoiceCloneAssetReferenceSample(language: string): string {
  const code = language.trim()
  const lower = code.toLowerCase().replace('_', '-')
  const isTraditional = lower.startsWith('zh-tw') || lower.startsWith('zh-hk')
  const key = isTraditional ? 'zh-TW' : Object.keys(samples).find((known) => lower.startsWith(known))
  return samples[code] ?? samples[key ?? 'zh'] ?? ''
}
