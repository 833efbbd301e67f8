/** What `fixtures/printed.pdf` says. Chromium has printed it, with radicals for some of its Chinese characters. */
export const PRINTED_TEXT = `هذا نص عربي (جديد) من 2024 وكلمة بارزة.
كَتَبَ الوَلَدُ
נולדתי ב-1984 בעיר (ישראל) עם English words בתוך.
An English line with עברית יפה inside.
人民大学,方言语音,食龙。
大きい日と月、金曜日。
Русский текст страницы.
한국어 문장입니다.
`
