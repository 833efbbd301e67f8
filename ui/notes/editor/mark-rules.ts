import { InputRule, type Mark } from '@tiptap/core'

/** Matches a place without a space where a word can begin: between Chinese, Japanese and Korean characters there are none. */
const BEHIND_CJK =
  '(?<=[\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\p{Script=Hangul}\\u3000-\\u303f\\uff00-\\uff65])'

/**
 * Lets the signs of the mark, such as asterisks, also begin behind Chinese, Japanese and Korean characters. Underscores there
 * are part of a name, as in Markdown.
 */
export const withRulesBehindCjk = (mark: Mark): Mark =>
  mark.extend({
    addInputRules() {
      return (this.parent?.() ?? []).flatMap((rule) => {
        if (!(rule.find instanceof RegExp) || rule.find.source.includes('_')) return [rule]
        const find = new RegExp(rule.find.source.replace('(?:^|\\s)', BEHIND_CJK), 'u')
        return [rule, new InputRule({ find, handler: rule.handler })]
      })
    },
  })
