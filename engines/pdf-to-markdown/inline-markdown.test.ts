/*
 * Checks how styled and linked spans become inline Markdown. Each case gives a list of spans and
 * the exact text expected, so a change in escaping, in the place of an asterisk or in the form of
 * a link shows up at once.
 */
import { expect, test } from 'vitest'
import type { Link, Span } from '../common/pages/model'
import { inlineMarkdown } from './inline-markdown'

const span = (text: string, style: Span['style'] = 'plain', link?: Link): Span => ({ text, style, link })
const linkTo = (url: string): Link => ({ rect: [0, 0, 1, 1], url })
/**
 * Shared on purpose: spans form one link only if they hold the same link object, not merely an
 * equal address.
 */
const site = linkTo('https://sea.org/a')

// "Fig. 1." keeps its point within the asterisks because a blank follows, while "（深）" stands
// between letters and gives up its brackets. In the theorem, italic letters outnumber plain ones,
// so italic counts as usual and only the bold words are marked. The hyphen between two parts of an
// address joins their link.
test.each<[string, Span[], string]>([
  [
    'words within a sentence',
    [span('It is '), span('very', 'italic'), span(' '), span('deep', 'bold'), span('.')],
    'It is *very* **deep**.',
  ],
  ['a bold start', [span('Fig. 1.', 'bold'), span(' The ship')], '**Fig. 1.** The ship'],
  [
    'punctuation beside a letter',
    [span('海'), span('（深）', 'bold'), span('而'), span('sail- ', 'italic'), span('or')],
    '海（**深**）而*sail*- or',
  ],
  [
    'a formula within bold words',
    [span('The '), span('size ', 'bold'), span('n²', 'formula'), span(' grows', 'bold')],
    'The **size n² grows**',
  ],
  [
    'a theorem',
    [span('Theorem 1.', 'bold'), span(' Every ship that floats is light', 'italic'), span(' (1).')],
    '**Theorem 1.** Every ship that floats is light (1).',
  ],
  ['a bold paragraph', [span('Do not touch', 'bold'), span(' 1', 'formula')], 'Do not touch 1'],
  [
    'a link with code',
    [span('See '), span('the ', 'plain', site), span('sail()', 'code', site), span('.')],
    'See [the `sail()`](https://sea.org/a).',
  ],
  ['a bare address', [span('https://Sea.org/a', 'code', site), span('.')], 'https://Sea.org/a.'],
  [
    'an address of two lines',
    [span('sea.org/', 'plain', site), span('-'), span('a', 'plain', site)],
    '[sea.org/-a](https://sea.org/a)',
  ],
  ['an address with a tilde', [span('https://sea.org/~a')], 'https://sea.org/~a'],
  [
    'an address with escaped characters',
    [span('https://sea.org/$a', 'plain', linkTo('https://sea.org/$a'))],
    '[https://sea.org/\\$a](https://sea.org/%24a)',
  ],
  ['brackets in a link', [span('[1](b', 'plain', site)], '[&#91;1&#93;(b](https://sea.org/a)'],
  [
    'a link behind an exclamation mark',
    [span('Look!'), span('here', 'plain', site)],
    'Look\\![here](https://sea.org/a)',
  ],
  [
    'an address that is made to break out',
    [span('a', 'plain', linkTo('mailto:x) ![](https://spy.org/\\<b>"\n'))],
    '[a](mailto:x%29%20!%5B%5D%28https://spy.org/%5C%3Cb%3E%22%0A)',
  ],
])('%s', (_, spans, markdown) => expect(inlineMarkdown(spans)).toBe(markdown))
