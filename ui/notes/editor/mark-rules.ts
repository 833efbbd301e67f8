import { InputRule, type Mark, PasteRule } from '@tiptap/core'
import { isTypingCode } from './typed-code'

const CJK_SIGN = '“”‘—…\\u3000-\\u303f\\uff00-\\uff65'
const CJK_LETTER = '\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\p{Script=Hangul}'

/**
 * Makes the signs of the mark, such as asterisks, follow Markdown. They also begin behind Chinese, Japanese and Korean
 * characters, between which there are no spaces. But underscores there are part of a name, and a single asterisk between
 * letters stands for itself, as in "长*宽*高".
 */
export const withMarkdownRules = (mark: Mark): Mark =>
  mark.extend({
    addInputRules() {
      const behindCjk = `(?<=[${CJK_SIGN}${mark.name === 'italic' ? '' : CJK_LETTER}])`
      return (this.parent?.() ?? []).flatMap((parent) => {
        const handler: typeof parent.handler = (typed) =>
          isTypingCode(typed.state) ? null : parent.handler(typed)
        const own = besideText(parent.find)
        const rule = new InputRule({ find: own, handler })
        if (!(own instanceof RegExp) || own.source.includes('_')) return [rule]
        const behind = new RegExp(own.source.replace('(?:^|\\s)', behindCjk), 'u')
        return [rule, new InputRule({ find: behind, handler })]
      })
    },
    addPasteRules() {
      return (this.parent?.() ?? []).map(
        ({ find, handler }) => new PasteRule({ find: besideText(find), handler }),
      )
    },
  })

/** Leaves out signs with a space on their inner side, as in "a * b * c". */
const besideText = <Finder>(find: Finder | RegExp) =>
  find instanceof RegExp
    ? new RegExp(find.source.replace(/\(\?:(\[\^.\]\+)\)/, '(?=\\S)$1(?<=\\S)'), find.flags)
    : find
