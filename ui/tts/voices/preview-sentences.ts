// The sentences for previews of voices. Each is in the voice's own language, since a voice reads others wrongly or not
// at all.

const sentences: Record<string, string> = {
  ar: 'هذا مثال على تحويل النص إلى كلام.',
  az: 'Bu, mətnin səsləndirilməsinə bir nümunədir.',
  cmn: '这是一段语音合成示例。',
  de: 'So klingt diese Stimme, wenn sie vorliest.',
  es: 'Así suena esta voz cuando lee en voz alta.',
  fa: 'این نمونه‌ای از تبدیل متن به گفتار است.',
  fr: 'Voici comment cette voix lit un texte.',
  hi: 'यह आवाज़ पढ़ते समय ऐसी सुनाई देती है।',
  id: 'Beginilah suara ini saat membacakan teks.',
  it: 'Ecco come legge questa voce.',
  ja: 'この声で読み上げると、このように聞こえます。',
  kk: 'Бұл дауыс мәтінді осылай оқиды.',
  ko: '이 목소리로 읽으면 이렇게 들립니다.',
  ky: 'Бул үн текстти ушундай окуйт.',
  ms: 'Beginilah bunyi suara ini apabila membaca teks.',
  pt: 'É assim que esta voz lê um texto.',
  ro: 'Așa sună această voce când citește.',
  ru: 'Так звучит этот голос, когда читает текст.',
  tg: 'Ин овоз матнро чунин мехонад.',
  th: 'นี่คือเสียงที่ใช้อ่านข้อความ',
  tr: 'Bu ses bir metni böyle okur.',
  ug: 'بۇ ئاۋاز تېكىستنى مۇشۇنداق ئوقۇيدۇ.',
  uz: 'Bu ovoz matnni shunday oʻqiydi.',
  vi: 'Giọng này đọc văn bản như thế này.',
  yue: '呢把聲讀出嚟就係咁樣。',
  zh: '这是一段语音合成示例。',
}

/** Returns `english` for English voices, and for those whose language is unknown or missing here. */
export function previewSentence(locale: string, english: string): string {
  const code = locale.toLowerCase().split(/[-_]/)[0] ?? ''
  return sentences[/^zh[-_]hk/i.test(locale) ? 'yue' : code] ?? english
}
