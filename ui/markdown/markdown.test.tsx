// @vitest-environment jsdom
import { notifications } from '@mantine/notifications'
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Answers, fakeHost } from '../dev/fake-host'
import '../dev/test-dom'
import type { MarkdownRendererProps } from '.'

/**
 * Answers of the fake host by the name of the request. Nothing empties this between tests, so an
 * answer stays in force until a later test replaces it.
 */
const answers: Answers = {}
const fake = fakeHost(answers)
// Must run before the two imports below. They are dynamic because static imports are evaluated
// before any statement here, when the host would not be set yet.
globalThis.SIVU = fake.host
const { KitProvider } = await import('../kit')
const { MarkdownRenderer } = await import('.')

beforeEach(() => {
  fake.requests.length = 0
})
afterEach(() => {
  // Notifications are kept in a store outside the rendered tree, so unmounting doesn't remove
  // them. One left over, such as "Exported", could satisfy the next test's search.
  notifications.clean()
  cleanup()
})

/**
 * Returns the element around the drawn text. With formulas its content still changes after the
 * return, so those tests have to wait.
 */
function draw(source: string, props: Partial<MarkdownRendererProps> = {}) {
  const { container } = render(
    <KitProvider env="test">
      <MarkdownRenderer source={source} {...props} />
    </KitProvider>,
  )
  return container.querySelector('.mantine-Typography-root') as HTMLElement
}

/**
 * Shown as text, the tag appears escaped. Where it is dropped, the spaces on both its sides
 * remain, hence `a {2}b` in the patterns.
 */
const html = 'a <img src=x onerror=alert(1)> b'

// No row enables formulas, so the first render is final and can be checked at once.
test.each<[name: string, source: string, props: Partial<MarkdownRendererProps>, html: RegExp]>([
  ['HTML shows as text', html, {}, /a &lt;img src=x onerror=alert\(1\)&gt; b/],
  ['sanitised text has no elements that load or run', html, { sanitize: true }, /a {2}b/],
  ['only double tildes strike through', '3~5 ~~6~~ 7~10', {}, /3~5 <del>6<\/del> 7~10/],
  ['a product keeps its signs', '10*20*30 cm *5*', {}, /10\*20\*30 cm <em>5<\/em>/],
  ['HTML can be left out', html, { skipHtml: true }, /a {2}b/],
  ['a link that would run is dead', '[a](javascript:alert(1))', {}, /<span>a<\/span>/],
  ['a file beside the text is no link', '[a](b.md)', {}, /<span>a<\/span>/],
  ['links open outside', '[a](https://b.invalid/)', {}, /href="https:\/\/b.invalid\/" target="_blank"/],
  ['bold beside Japanese signs', 'は**「a」**は', {}, /は<strong>「a」<\/strong>は/],
  [
    'an address ends at the next sentence',
    'https://a.invalid/b。c',
    {},
    /href="https:\/\/a.invalid\/b".*<\/a>。c/,
  ],
  ['dollar signs are only text', '$x$', {}, /<p>\$x\$<\/p>/],
  ['tables', '|a|b|\n|-|-|\n|1|2|', {}, /<td>1<\/td><td>2<\/td>/],
  ['code without actions', '```js\na\n```', {}, /<pre><code class="language-js">a\n<\/code><\/pre>/],
])('%s', (_, source, props, expected) => {
  expect(draw(source, props).innerHTML).toMatch(expected)
})

// A tag without its partner stays as text inside a paragraph, as with `<b and c>`, but is dropped
// at the top level, as with `<details>`. An element may also be read and then removed by the
// sanitiser, which leaves its content: `<u>x</u>` gives `x`.
test.each([
  ['List<String>, <div> and a <b and c> d', '<p>List&lt;String&gt;, &lt;div&gt; and a &lt;b and c&gt; d</p>'],
  ['10<sup>5</sup> <u>x</u><!-- y --> <BR/>z', '<p>10<sup>5</sup> x <br>z</p>'],
  ['|a<br>b|\n|-|', '<th>a<br>b</th>'],
  ['<p align="center" onclick="x()">a <i>b</i></p>', '<p>a <i>b</i></p>'],
  ['<details>\n<summary>a</summary>\n\n*b*\n\n</details>', '<summary>a</summary>'],
  ['<details>\n\n*b*', '<p><em>b</em></p>'],
  ['<script>x()</script>', '&lt;script&gt;x()&lt;/script&gt;'],
  ['<input>5 3</input>', '&lt;input&gt;5 3&lt;/input&gt;'],
  ['<a href="javascript:x()">a</a>', '<p><span>a</span></p>'],
])('HTML in sanitised text: %s', (source, expected) => {
  const { innerHTML } = draw(source, { sanitize: true })
  expect(innerHTML).toContain(expected)
  // The check above sees just a part of the markup, so this one covers the rest. Escaped tags such
  // as `&lt;script` don't match.
  expect(innerHTML).not.toMatch(/<script|onclick=|javascript:x\(\)">/)
})

test('formulas are typeset, also in sanitised text, and a wrong one shows its source', async () => {
  const text = draw('$x^2$, $\\f{a}{b}$\n\n$$x$$\n\n$$\n\\wrong\n$$', { enableMath: true, sanitize: true })
  // The typesetter is loaded on demand, so formulas appear after the first render. The source has
  // two inline and two displayed ones, including the wrong one.
  await vi.waitFor(() => expect(text.querySelectorAll('.katex')).toHaveLength(4))
  expect(text.querySelectorAll('.katex-display')).toHaveLength(2)
  // A wrong command is drawn as its source in a colour set by an inline style. This takes the
  // first such element, so it also fails if an earlier formula is drawn as wrong.
  expect(text.querySelector('[style*="color"]')?.textContent).toContain('\\wrong')
})

test('copied text has the sources of its formulas, and nothing but the code of a code block', async () => {
  const source = 'So **$x^2$** is<br>\n\n```js\na\n```\n\n$$\ny\n$$'
  const text = draw(source, { enableMath: true, sanitize: true, codeBlockActions: true })
  await vi.waitFor(() => expect(text.querySelectorAll('.katex')).toHaveLength(2))
  // The selection ends inside the displayed formula, before its `y`. The expected `$$y$$` thus
  // shows that a partly selected formula is copied whole.
  document.getSelection()?.setBaseAndExtent(text, 0, text.querySelector('.katex-display .mord') as Element, 0)
  const copied: Record<string, string> = {}
  // Records what the handler sets, by type. The event must bubble, since the handler listens on
  // the document.
  const event = Object.assign(new Event('copy', { bubbles: true, cancelable: true }), {
    clipboardData: { setData: (type: string, data: string) => Object.assign(copied, { [type]: data }) },
  })
  text.dispatchEvent(event)
  // The `<br>` and the code each bring the newline that ends their block, and the newline between
  // blocks makes the empty line.
  expect(copied['text/plain']).toBe('So $x^2$ is\n\na\n\n$$y$$')
  expect(copied['text/html']).toContain('<strong><span>$x^2$</span></strong>')
  expect(copied['text/html']).toContain('<pre')
  // Looks for the language name in the head. The closing tag is part of the pattern because the
  // class `language-js` may remain.
  expect(copied['text/html']).not.toContain('js</')
})

test('dollar signs in code, in links and in prices are no formulas', async () => {
  const source = [
    'Set it:\n\n    echo $HOME $PATH',
    'Read [the $metadata](https://a.invalid/$metadata?$top=1), or https://a.invalid/$batch.',
    '- It costs $20\n- Formula:$y=20x$',
  ].join('\n\n')
  const text = draw(source, { enableMath: true })
  await vi.waitFor(() => expect(text.querySelectorAll('.katex')).not.toHaveLength(0))
  // The price `$20` must not pair with a dollar sign in the next list item, so `$y=20x$` is the
  // sole formula.
  expect(text.querySelectorAll('.katex')).toHaveLength(1)
  expect(text.querySelector('.katex annotation')?.textContent).toBe('y=20x')
  expect(text.querySelector('pre')?.textContent).toBe('echo $HOME $PATH\n')
  expect([...text.querySelectorAll('a')].map((link) => link.getAttribute('href'))).toEqual([
    'https://a.invalid/$metadata?$top=1',
    'https://a.invalid/$batch',
  ])
  expect(text.textContent).toContain('It costs $20')
  expect(text.textContent).not.toContain('\\')
})

// Each row has a source and a part that its displayed formula must contain, or undefined if there
// must be none. A line such as `+ c` would start a list if the formula were not kept whole, while
// `- rest` must still become one.
test.each([
  ['\\[\n\\begin{aligned}\na &= b \\\\ % so\n+ c\n\\end{aligned}\n\\]\n\n- rest', '+ c'],
  ['$$\\begin{aligned}\na\n+ c\n\\end{aligned}\n$$\n\n- rest', '+ c'],
  ['$$\\begin{aligned}\na\n\\end{aligned}$$\n\n- rest', 'a\n'],
  ['$$\n\na\n+ c\n$$\n- rest', '+ c'],
  ['$$\na\n$$ so\n\n- rest', 'a'],
  ['> $$\n> a\n> \\text{for $b$}\n> $$\n\n- rest', '$b$'],
  ['$$ moderate\n\n$$$ expensive\n\n- rest', undefined],
  ['$$\na', undefined],
])('a formula ends with its last signs: %j', async (source, part) => {
  // The leading `$x$` gives the wait something to find in every row. Without it, the rows that
  // expect no displayed formula would pass before the typesetter has loaded.
  const text = draw(`$x$\n\n${source}`, { enableMath: true, sanitize: true })
  await vi.waitFor(() => expect(text.querySelector('.katex')).not.toBeNull())
  expect(text.querySelectorAll('.katex-display')).toHaveLength(part ? 1 : 0)
  expect(text.querySelector('[style*="color"]')).toBeNull()
  if (part) expect(text.querySelector('.katex-display annotation')?.textContent).toContain(part)
  if (source.includes('rest')) expect(text.querySelector('li')?.textContent).toBe('rest')
})

// The columns are the language, the chosen path, the path that is saved and the extension.
// `constructor` is a property that objects inherit, so a plain lookup in the table would find it
// instead of falling back to `txt`.
test.each([
  ['Python', '/a/notes.PY', '/a/notes.PY', 'py'],
  ['Python', '/a/notes', '/a/notes.py', 'py'],
  ['', '/a/notes.md', '/a/notes.md.txt', 'txt'],
  ['constructor', '/a/b.txt', '/a/b.txt', 'txt'],
])('code in "%s" that is saved as %s is in %s', async (language, chosen, path, ext) => {
  answers.openDialog = () => ({ path: chosen, name: '', extension: '' })
  answers['file.saveExtFile'] = () => undefined
  draw(`\`\`\`${language}\nprint()\n\`\`\``, { codeBlockActions: true })
  // Throws if the head doesn't show the language, so it needs no `expect`.
  screen.getByText(language || 'plaintext')
  fireEvent.click(screen.getByRole('button', { name: 'Download' }))
  await screen.findByText('Exported')
  // Requires exactly these two requests in this order, but ignores the title and filters of the
  // dialog.
  expect(fake.requests).toMatchObject([
    ['openDialog', 'showSaveDialogSync', { defaultPath: `snippet.${ext}` }],
    ['file.saveExtFile', path, { fileName: '', data: 'print()\n', ext }, true],
  ])
})

test('a failure to save or copy is reported, a cancelled dialog is not', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  answers['file.saveExtFile'] = () => Promise.reject(new Error('The disk is full'))
  answers.openDialog = () => undefined
  draw('```\na\n```', { codeBlockActions: true })
  const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
  press('Download')
  await vi.waitFor(() => expect(fake.requests).toHaveLength(1))
  // No test has set an answer for `copyToClipboard` up to here, so this copy fails.
  press('Copy')
  await screen.findByText('Copy failed')
  // Checked after the copy has been reported, which leaves the cancelled save time to show a
  // message wrongly.
  expect(screen.queryByText('Export failed')).toBeNull()

  answers.openDialog = () => ({ path: '/a/b', name: 'b', extension: '' })
  press('Download')
  await screen.findByText('The disk is full')

  answers.copyToClipboard = () => undefined
  press('Copy')
  await screen.findByText('Copied')
  expect(fake.requests.at(-1)).toEqual(['copyToClipboard', 'a\n'])
})

// Components are merged by element name, so the caller's `pre` displaces the one with buttons
// while the default `code` stays.
test("a caller's own renderer for blocks keeps the default one for inline code", () => {
  const text = draw('`a`\n\n```\nb\n```', {
    codeBlockActions: true,
    inlineCodeClassName: 'mine',
    components: { pre: () => <hr /> },
  })
  expect(text.querySelector('code')?.className).toMatch(/inlineCode.* mine/)
  expect(text.querySelector('hr')).not.toBeNull()
  expect(screen.queryByRole('button')).toBeNull()
})
