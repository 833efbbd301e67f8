/**
 * Fonts draw several characters alike, and programs that write PDFs then store any of them. Browsers store the lowest
 * one: "大" becomes the radical "⼤", and an Arabic letter its form within a word. Nobody types these.
 */
const STAND_INS = /[\u2e80-\u2fdf\uf900-\ufaff\ufb00-\ufbff\ufc64-\ufcf1\ufcf5-\ufd3d\ufdf2\ufe80-\ufefc]/g

/** Most texts hold no character from here on, and need no replacement. */
export const FIRST_STAND_IN = '\u2e80'

/** Each radical that Unicode's normalisation leaves as it is, and the character that it stands for. */
const RADICALS = [
  '⺁厂⺂乛⺃乚⺄乙⺅亻⺆冂⺇𠘨⺈刀⺉刂⺊卜⺋㔾⺌小⺍小⺎兀⺏尣⺐尢⺑𡯂⺒巳⺓幺⺔彑⺕彐⺖忄⺗心⺘扌⺙攵⺛旡⺜日⺝月⺞歺⺠民⺡氵⺢氺⺣灬⺤爫⺥爫⺦丬⺧牛⺨犭⺩王⺪𤴔⺫目⺬示⺭礻⺮𥫗⺯糹⺰纟',
  '⺱罓⺲罒⺳㓁⺴冗⺵𦉫⺶羊⺷𦍌⺸𦍋⺹耂⺺肀⺻聿⺼肉⺽𦥑⺾艹⺿艹⻀艹⻁虎⻂衤⻃覀⻄西⻅见⻆角⻇𧢲⻈讠⻉贝⻊𧾷⻋车⻌辶⻍辶⻎辶⻏邑⻐钅⻑長⻒镸⻓长⻔门⻕𨸏⻖阝⻗雨⻘青⻙韦⻚页⻛风⻜飞⻝食⻞𩙿',
  '⻟飠⻠饣⻡𩠐⻢马⻣骨⻤鬼⻥鱼⻦鸟⻧卤⻨麦⻩黄⻪黾⻫斉⻬齐⻭歯⻮齿⻯竜⻰龙⻱龜⻲亀',
].join('')

const written = new Map(
  Array.from(RADICALS.matchAll(/(.)(.)/gu), ([, radical, character]) => [radical, character] as const),
)

/** Returns the text with the characters that a person would type for it. */
export const toWrittenText = (text: string): string =>
  text.replace(STAND_INS, (character) => written.get(character) ?? character.normalize('NFKC'))
