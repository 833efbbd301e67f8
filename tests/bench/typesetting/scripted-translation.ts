// Stands in for a service: gives each text as many words of German or Chinese as a real translation has.

export type ScriptedLanguage = 'de' | 'zh_cn'

/**
 * The German text ends with a space and the Chinese one without, so that each can be joined to
 * itself when the end is reached.
 */
const PROSE: Record<ScriptedLanguage, string> = {
  de: `Die Messungen wurden an drei aufeinanderfolgenden Tagen unter gleichbleibenden Bedingungen wiederholt. Dabei zeigte sich, dass die Abweichungen zwischen den einzelnen Reihen kleiner sind als die Unsicherheit des Messgeräts. Wir führen das auf die sorgfältige Vorbehandlung der Proben zurück. Eine ausführliche Beschreibung des Verfahrens findet sich im Anhang. Frühere Untersuchungen haben diesen Zusammenhang bereits vermutet, konnten ihn jedoch nicht belegen. Für die Auswertung verwenden wir ein lineares Modell mit zufälligen Effekten, dessen Parameter durch Maximierung der Wahrscheinlichkeit geschätzt werden. Die Ergebnisse sind in der folgenden Tabelle zusammengefasst. Es fällt auf, dass der Einfluss der Temperatur deutlich geringer ausfällt, als die Theorie erwarten lässt. Ob sich diese Beobachtung auf andere Werkstoffe übertragen lässt, bleibt künftigen Arbeiten vorbehalten. Zunächst betrachten wir den einfachsten Fall, in dem alle Teilchen dieselbe Masse besitzen. Daraus folgt unmittelbar die gesuchte Abschätzung. Der Übersetzer zeichnet die häufig durchlaufenen Schleifen auf und erzeugt daraus spezialisierten Maschinencode. Auf diese Weise entfallen die meisten Typprüfungen zur Laufzeit. Allerdings wächst der Speicherbedarf mit der Zahl der aufgezeichneten Pfade. Die Teilnehmenden wurden nach dem Zufallsprinzip in zwei Gruppen eingeteilt und über den Zweck der Studie aufgeklärt. Alle Verfahren entsprachen den Richtlinien der zuständigen Ethikkommission. Im Gegensatz dazu blieb die Konzentration in der Kontrollgruppe nahezu unverändert. Statistisch bedeutsam ist der Unterschied erst nach der vierten Woche. Wer die Berechnungen nachvollziehen möchte, findet den Quelltext und sämtliche Eingabedaten im begleitenden Archiv. Abschließend diskutieren wir die Grenzen des vorgeschlagenen Ansatzes und nennen offene Fragen. `,
  zh_cn: `我们在相同条件下连续三天重复了测量。结果表明，各组数据之间的偏差小于仪器本身的不确定度，这得益于对样品的仔细预处理。附录中给出了该方法的详细说明。早先的研究已经推测存在这种联系，但未能加以证实。在分析中，我们采用带有随机效应的线性模型，其参数通过最大化似然函数来估计。主要结果汇总于下表。值得注意的是，温度的影响明显小于理论预期。这一观察能否推广到其他材料，还有待今后的工作来回答。首先考虑最简单的情形，即所有粒子具有相同的质量，由此立即得到所需的估计。编译器记录经常执行的循环，并据此生成专用的机器代码。这样一来，运行时的大部分类型检查都可以省去。不过，内存需求会随着所记录路径的数量而增长。参与者被随机分为两组，并事先了解了研究目的。所有步骤均符合伦理委员会的规定。相比之下，对照组的浓度几乎没有变化，直到第四周之后差异才具有统计意义。希望重复计算的读者可以在随附的档案中找到源代码和全部输入数据。最后，我们讨论了所提方法的局限，并指出若干尚未解决的问题。`,
}
/** Characters for each character of the English source. */
const LENGTH_FACTORS: Record<ScriptedLanguage, number> = { de: 1.18, zh_cn: 0.31 }
/**
 * The group makes split keep the marks as parts of their own. There is no g flag, so test always
 * starts from the beginning.
 */
const FORMULA_MARK = /(\{v\d+\})/
/**
 * The closing mark must bear the number of the opening one, and the phrase may run over several
 * lines.
 */
const PHRASE = /\{s(\d+)\}(.*?)\{\/s\1\}/gs

/** Each text continues the prose where the last one ended, so that neighbours differ. */
export function scriptedTranslator(language: ScriptedLanguage): (source: string) => string {
  const prose = PROSE[language]
  // Outlives the single call: every text moves it on, so the result depends on the order in which
  // texts are translated.
  let at = 0
  const takeWords = (wantedLength: number, startsSentence: boolean): string => {
    if (startsSentence) at = startOfSentence(prose, at)
    // Doubling the prose gives a full length of text from any position, without a special case at
    // the end.
    const text = (prose + prose).slice(at, at + prose.length)
    // German is cut at a space, searched from 4 characters before the wanted length: for 20, from
    // the 16th on. The search starts at 1 or later because the last cut left the position on a
    // space; finding that one again would give an empty piece, and ofLength would never end.
    // Chinese has no spaces and is cut at the exact length.
    const length = language === 'de' ? text.indexOf(' ', Math.max(1, wantedLength - 4)) : wantedLength
    at = (at + length) % prose.length
    return text.slice(0, length).trim()
  }
  const ofLength = (length: number, startsSentence: boolean) => {
    let [text, isFirst] = ['', startsSentence]
    // Pieces are at most half the prose long, so a longer text is put together from several. Only
    // the first may jump to the start of a sentence.
    while (text.length < length) {
      text += `${text && language === 'de' ? ' ' : ''}${takeWords(Math.min(prose.length / 2, length - text.length), isFirst)}`
      isFirst = false
    }
    return text
  }
  const translate = (source: string) => {
    const parts = source.split(FORMULA_MARK).map((part, index) => {
      if (FORMULA_MARK.test(part)) return part
      // 100 characters of source become 118 in German and 31 in Chinese. A lone comma between two
      // formulas rounds to 1 in German and to 0 in Chinese, where the part is dropped.
      const length = Math.round(part.trim().length * LENGTH_FACTORS[language])
      return length ? ofLength(length, index === 0) : ''
    })
    const text = parts.filter(Boolean).join(language === 'de' ? ' ' : '')
    // The translation ends as its source does, whatever the prose had at the cut: a heading
    // without a full stop gets none.
    const end = /[.:?!]$/.exec(source.trim())?.[0] ?? ''
    return (
      text.replace(/[\s.,:，。]+$/, '') +
      (language === 'de' ? end : end.replace('.', '。').replace(':', '：'))
    )
  }
  // The phrase marks are taken out before the lengths are measured, and put back at matching
  // places afterwards.
  return (source) => withPhrases(translate(source.replace(PHRASE, '$2')), source)
}

/** Marks words that stand as far from the start of the translation as the phrases do in the source. */
function withPhrases(translation: string, source: string): string {
  const length = source.replace(PHRASE, '$2').length
  let [marked, done, markLength] = ['', 0, 0]
  for (const { index, 0: phrase, 1: number, 2: words = '' } of source.matchAll(PHRASE)) {
    // The index counts the marks of earlier phrases, so their length is taken off. In "{s1}ab{/s1}
    // cd {s2}ef{/s2}" the second phrase is at 15, less 9 for marks is 6, of 8 characters without
    // marks: a share of 0.75. In a translation of 40 characters, the search starts at 30.
    const share = (index - markLength) / length
    markLength += phrase.length - words.length
    const word = /\{v\d+\}|[\p{sc=Han}]+|[^\s{}]+/gu
    // Starting no earlier than the end of the last marked word keeps the phrases in order and
    // apart.
    word.lastIndex = Math.max(done, Math.round(share * translation.length))
    const found = word.exec(translation)
    // No word is left for this phrase or those after it, so they stay unmarked; the text itself is
    // kept whole.
    if (!found) break
    marked += `${translation.slice(done, found.index)}{s${number}}${found[0]}{/s${number}}`
    done = word.lastIndex
  }
  return marked + translation.slice(done)
}

/**
 * Moves on to what follows the next full stop, even when `from` already starts a sentence. In "Ab.
 * Cd. ", 1 leads to 4, while 5 leads to the end and so back to 0.
 */
function startOfSentence(prose: string, from: number): number {
  const end = /[.。]\s*/g
  end.lastIndex = from
  return end.test(prose) ? end.lastIndex % prose.length : 0
}
