// @vitest-environment jsdom
import { EditorView as CodeEditor } from '@codemirror/view'
import type { EditorView } from '@tiptap/pm/view'
import type { Editor } from '@tiptap/react'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { instance } from '../../common/texts'
import '../../dev/test-dom'
import {
  type MarkdownMode,
  parseMarkdownToRichTextFragment,
  type RichTextDocument,
  type RichTextNode,
} from '../../rich-text'
import { buildExtensions } from './extensions'
import { buildQuote, insertBlocks } from './insert'
import { blockCommands } from './menus/block-commands'
import { SlashCommands } from './menus/slash-commands'
import { createNoteEditor } from './note-editor'
import { applyOutsideChanges } from './outside-changes'
import { adaptForeignMarkup, pasteText } from './paste'
import { TableMenu } from './tables/table-grips'

let editor: Editor
const copy = vi.fn(async (_path: string): Promise<string | undefined> => undefined)
const onClipboard = vi.fn()
// The variable is still undefined if the first test to run fails before open has assigned it.
afterEach(() => editor?.destroy())

const edit = (...content: RichTextNode[]) => open('note', content)

function open(mode: MarkdownMode, content: RichTextNode[]) {
  const pictures = {
    store: async () => '',
    copy,
    onClipboard,
    addressOf: (path: string) => path,
    onRemove() {},
  }
  const extensions = buildExtensions({
    mode,
    pictures,
    commands: new SlashCommands(),
    tableMenu: new TableMenu(),
    onSelectQuote() {},
  })
  // The caret starts at the end of the text. Several tests rely on this and insert text without
  // setting a selection.
  const text = { mode, content: { type: 'doc', content }, startsAtEnd: true } as const
  const created = createNoteEditor(text, extensions, pictures.store)
  // Assigned before the text is shown, so that afterEach can destroy the editor even if showText
  // throws.
  editor = created.editor
  created.showText()
  return editor
}

/**
 * An empty paragraph has no children at all, because ProseMirror allows no empty text nodes.
 */
const paragraph = (text = ''): RichTextNode => ({
  type: 'paragraph',
  content: text ? [{ type: 'text', text }] : [],
})
/**
 * The type has to follow the spread, or that of the paragraph would win.
 */
const title = (text: string): RichTextNode => ({ ...paragraph(text), type: 'titleHeading' })
const fragment = (markdown: string) => parseMarkdownToRichTextFragment(markdown)
/** The blocks of the document, each as its type and text. */
const blocks = () => {
  const found: string[] = []
  editor.state.doc.forEach(({ type, textContent }) => {
    found.push(`${type.name} ${textContent}`.trim())
  })
  return found
}

test('a stored note is shown completely, with a title and a last line, and without empty texts', () => {
  const cell = { type: 'tableCell', content: [paragraph('cell')] }
  // Seven blocks go in, with neither a title nor a last paragraph, and the code block holds an
  // empty text that ProseMirror would refuse. Nine blocks are expected.
  edit(
    { type: 'codeBlock', attrs: { language: 'js' }, content: [{ type: 'text', text: '' }] },
    { type: 'imageUpload', attrs: { absolutePath: '/note/a.png' } },
    { type: 'quoteNode', attrs: { source: 'Book' }, content: [paragraph('said')] },
    {
      type: 'details',
      attrs: { open: true },
      content: [
        { type: 'detailsSummary', content: [{ type: 'text', text: 'more' }] },
        { type: 'detailsContent', content: [paragraph('hidden')] },
      ],
    },
    {
      type: 'taskList',
      content: [{ type: 'taskItem', attrs: { checked: true }, content: [paragraph('done')] }],
    },
    { type: 'tableOfContentsNode' },
    { type: 'table', content: [{ type: 'tableRow', content: [cell] }] },
  )
  expect(blocks()).toEqual([
    ...['titleHeading', 'codeBlock', 'imageUpload', 'quoteNode said', 'details morehidden', 'taskList done'],
    ...['tableOfContentsNode', 'table cell', 'paragraph'],
  ])
  // Loading must not be a step that can be undone, or the first undo in a fresh note would empty
  // it.
  editor.commands.undo()
  expect(blocks()).toHaveLength(9)
})

test('a note with an unknown node is not opened, so that it stays unchanged', () => {
  // The message has to contain the name of the unknown type.
  expect(() => edit(title('T'), { type: 'hologram' })).toThrow('hologram')
})

test('the title is never split and always there', () => {
  edit(title('Meeting notes'), paragraph('text'))
  // The caret is behind "Mee", where an ordinary Enter would cut the title in two.
  editor.commands.setTextSelection(4)
  editor.commands.keyboardShortcut('Enter')
  expect(blocks()).toEqual(['titleHeading Meeting notes', 'paragraph', 'paragraph text'])
  // Replaces everything, the title included, so an empty one has to be put in front.
  editor.commands.setContent([paragraph('alone')])
  expect(blocks()).toEqual(['titleHeading', 'paragraph alone'])
})

test('inserted answers and passages follow each other, and are not inserted into the middle of a list', () => {
  // The caret is in the empty paragraph. The first insertion takes its place, and an empty line
  // remains at the end for what comes next.
  edit(title(''), paragraph())
  insertBlocks(editor, fragment('# One\n- a\n- b'))
  insertBlocks(editor, fragment('two'))
  expect(blocks()).toEqual(['titleHeading', 'heading One', 'bulletList ab', 'paragraph two', 'paragraph'])
  // The title takes 0 to 2 and the heading 2 to 7. List, item and paragraph open at 7, 8 and 9, so
  // 11 is behind the "a".
  editor.commands.setTextSelection(11) // in the first item
  insertBlocks(editor, [buildQuote({ text: 'said', fileName: 'Book' })])
  expect(blocks().slice(2, 4)).toEqual(['bulletList ab', 'quoteNode said'])
})

/**
 * Imitates the keyboard: each letter is first offered to the handlers of text input, among them
 * the input rules, and is inserted plainly only if none of them takes it. The selection is read
 * again for each letter, since a rule may have replaced text and moved the caret.
 */
function type(text: string) {
  for (const letter of text) {
    const { view } = editor
    const { from, to } = view.state.selection
    const insert = () => view.state.tr.insertText(letter, from, to)
    if (!view.someProp('handleTextInput', (handle) => handle(view, from, to, letter, insert)))
      view.dispatch(insert())
  }
}

test('typographic signs are replaced while the user types, but not in formulas', () => {
  edit(title('T'), paragraph())
  // The title "T" takes 0 to 3 and the paragraph opens at 3, so 4 is its first text position. Many
  // tests below use the same number.
  editor.commands.setTextSelection(4)
  type('(c) $f(c)$ # ## "a", 说"好"')
  // The same "(c)" changes outside the dollar signs and stays inside them. Number signs within a
  // line make no heading, and quotation marks next to Chinese characters stay straight.
  expect(blocks()).toEqual(['titleHeading T', 'paragraph © $f(c)$ # ## “a”, 说"好"'])
})

test('code stays as it is typed, also when its conversion is undone', () => {
  edit(title(''), paragraph())
  editor.commands.focus('end')
  type('`ls "a" != *.c*`')
  const shown = () => editor.view.dom.querySelector('p')?.innerHTML
  expect(shown()).toBe('<code>ls "a" != *.c*</code>')
  // The first undo takes back only the conversion, not the typing, so the backticks return.
  editor.commands.undo()
  expect(shown()).toBe('`ls "a" != *.c*`')
  type(' -- ')
  // Behind the restored backticks the dashes are replaced again, while the quotation marks between
  // them have stayed straight.
  expect(shown()).toContain('*` — ')
  editor.commands.clearContent()
  editor.commands.focus('end')
  // The single backtick opens no code, so the dashes behind it are replaced. Those typed after
  // toggleCode carry the code mark and stay.
  type('don`t -- ')
  editor.commands.toggleCode()
  type('"--"')
  expect(shown()).toBe('don`t — <code>"--"</code>')
})

// The backtick stands alone, behind a number or inside a word, and no second one closes it.
test.each(['Press ` and **wait** --', 'the 90`s **wait** --', 'п`ять **wait** --'])(
  'a backtick that begins no code changes nothing behind it in %j',
  (text) => {
    edit(title(''), paragraph())
    editor.commands.focus('end')
    type(text)
    // Checks two rules at once: the bold text and the dash must both still work behind the
    // backtick.
    expect(editor.getHTML()).toContain('<strong>wait</strong> —')
  },
)

test('a formula behind a price stays as it is typed', () => {
  edit(title(''), paragraph())
  editor.commands.focus('end')
  // The dollar sign of the price could pair with the one that opens the first formula. Then "x^2"
  // would lie outside any formula and get a raised 2, as "5^2" does at the end.
  type('价格$20，公式$x^2$，$$ y^2 $$和5^2')
  expect(editor.getText()).toContain('价格$20，公式$x^2$，$$ y^2 $$和5²')
})

test('a typed address becomes a link, but not with the sentence behind it', () => {
  edit(title(''), paragraph())
  editor.commands.focus('end')
  // The first address runs into a Chinese full stop and more text, the second ends at a blank, and
  // the third has no scheme. Only the second may become a link.
  type('https://a.example/b。次 https://a.example/wiki/数学 a.example ')
  const links = [...editor.view.dom.querySelectorAll('a')].map((link) => link.textContent)
  expect(links).toEqual(['https://a.example/wiki/数学'])
})

test('asterisks, but no underscores, mark text behind a Chinese character, and not within a word', () => {
  edit(title('T'), paragraph())
  editor.commands.setTextSelection(4)
  type('这是**重点**和a**b**和_c_“**d**”')
  // Asterisks work directly behind a Chinese character or an opening quotation mark. Behind the
  // Latin "a" they stay, and so do underscores behind a Chinese character.
  expect(editor.getHTML()).toContain('这是<strong>重点</strong>和a**b**和_c_“<strong>d</strong>”')
})

test.each([
  ['width * height * depth', 'width * height * depth'],
  ['长*宽*高，*斜*', '长*宽*高，<em>斜</em>'],
  ['a == b == c ** d ** e _ f _ g', 'a == b == c ** d ** e _ f _ g'],
  ['a *b* ==c== **d e** ~~f~~', 'a <em>b</em> <mark>c</mark> <strong>d e</strong> <s>f</s>'],
  ['README.md and main.py are files', 'README.md and main.py are files'],
])('typed or pasted, %j keeps the signs that mark nothing', (text, html) => {
  const shown = () => editor.view.dom.querySelector('p')?.innerHTML
  edit(title(''), paragraph())
  editor.commands.focus('end')
  type(text)
  expect(shown()).toBe(html)
  // The second half needs a fresh editor. The variable is about to be overwritten, and afterEach
  // would destroy only the newer one.
  editor.destroy()
  edit(title(''), paragraph())
  editor.commands.focus('end')
  editor.view.pasteHTML(`<p>${text}</p>`, new Event('paste') as ClipboardEvent)
  // Pasting differs from typing in one case: a single asterisk directly behind the Chinese comma
  // stays as it is. The pattern occurs in only one row, so the others are compared unchanged.
  expect(shown()).toBe(html.replace(/，<em>(.)<\/em>/, '，*$1*'))
})

test('Enter behind a fraction replaces it and begins a new item', () => {
  const item = { type: 'listItem', content: [paragraph()] }
  edit(title(''), { type: 'bulletList', content: [item] })
  // List, item and paragraph open at 2, 3 and 4, behind the empty title.
  editor.commands.setTextSelection(5)
  type('1/2')
  const enter = new KeyboardEvent('keydown', { key: 'Enter' })
  // No blank follows the fraction, so Enter itself has to trigger the replacement. It must still
  // reach the handler that splits the item, or "next" would land behind the "½".
  editor.view.someProp('handleKeyDown', (handle) => handle(editor.view, enter))
  type('next')
  expect([...editor.view.dom.querySelectorAll('li')].map((one) => one.textContent)).toEqual(['½', 'next'])
})

test('the table with the caret has a handle for each row and column', () => {
  const row = {
    type: 'tableRow',
    content: ['a', 'b'].map((text) => ({ type: 'tableCell', content: [paragraph(text)] })),
  }
  edit(title('T'), { type: 'table', content: [row, row, row] }, paragraph('end'))
  const grips = () => editor.view.dom.querySelectorAll('.grip-row, .grip-column')
  // The caret starts in the last paragraph, outside the table.
  expect(grips()).toHaveLength(0)
  // Table, row, cell and paragraph open at 3, 4, 5 and 6, so this is the first cell.
  editor.commands.setTextSelection(7)
  // Three rows and two columns.
  expect(grips()).toHaveLength(5)
  grips()[4]?.dispatchEvent(new MouseEvent('mousedown'))
  // Two selected cells mean a row, since a column of this table has three.
  expect(editor.view.dom.querySelectorAll('.selectedCell')).toHaveLength(2)
})

test('formulas are rendered except at the caret, and invalid ones show their source', async () => {
  // The amounts in dollars must not be taken for a formula, so only the first and the third
  // paragraph count as having one.
  edit(title('T'), paragraph('$x^2$ costs $5 or $6.'), paragraph('$\\frac{$'), paragraph('end'))
  const drawn = () => [...editor.view.dom.querySelectorAll('.formula')]
  await Promise.resolve() // formulas are drawn when their elements are in the page
  expect(drawn()).toHaveLength(2)
  expect(drawn()[0]?.querySelector('.katex')).not.toBeNull()
  expect(drawn()[1]?.textContent).toBe('\\frac{')
  // The first formula reaches from 4 to 9, so the caret is now inside it and its source is shown.
  editor.commands.setTextSelection(5)
  expect(drawn()).toHaveLength(1)
  editor.commands.insertContent('^')
  // Puts the caret into the last paragraph. Leaving the edited formula must draw it again.
  editor.commands.setTextSelection(editor.state.doc.content.size - 1)
  expect(drawn()).toHaveLength(2)
})

test('a formula with several lines stays one when its line breaks become nodes', async () => {
  const breaks = ['$$', 'x', '$$'].flatMap((text) => [textNode(text), { type: 'hardBreak' }])
  edit(title('T'), { type: 'paragraph', content: breaks }, paragraph('end'))
  await Promise.resolve()
  const drawn = () => editor.view.dom.querySelectorAll('.formula-displayed .katex')
  expect(drawn()).toHaveLength(1)
  // The event has to bubble, because the listener is on the element around the output of KaTeX.
  drawn()[0]?.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }))
  editor.commands.insertContent('y')
  // The click puts the caret in front of the first visible character and not directly behind the
  // dollar signs, so "y" lands beside "x" on the middle line.
  expect(editor.state.doc.child(1).textContent).toBe('$$yx$$')
})

test.each([
  ['<p>x<script>window.ran = 1</script><img src="x" onerror="window.ran = 1"></p>', /onerror|window/],
  ['<a href="JavaScript:alert(1)">x</a>', /javascript/i],
  ['<a href="data:text/html,x">x</a>', /data:text/],
  ['<table><tr><td style="position:fixed;background:url(//a.example/x)">x</td></tr></table>', /fixed|url/],
  ['<mark data-color="red;position:fixed">x</mark>', /fixed/],
])('nothing in %s runs or loads an address', async (html, harm) => {
  vi.spyOn(console, 'error').mockReturnValue()
  edit(title('T'), paragraph())
  // Script elements run only when they are connected to a document, so without this the check of
  // "ran" would show little.
  document.body.append(editor.view.dom)
  editor.view.pasteHTML(html, new Event('paste') as ClipboardEvent)
  // Gives events that fire later, such as the error of a picture, time to arrive.
  await new Promise((resolve) => setTimeout(resolve))
  expect(editor.state.doc.childCount).toBeGreaterThan(1)
  // The pattern is applied to the whole markup, attributes included.
  expect(editor.view.dom.outerHTML).not.toMatch(harm)
  expect('ran' in window).toBe(false)
})

test('a picture from the web is not loaded while the editor is created', () => {
  const src = 'https://a.example/b.png'
  const inline = { type: 'paragraph', content: [{ type: 'inlineImage', attrs: { src } }] }
  edit(title('T'), { type: 'image', attrs: { src } }, inline)
  // The address may not appear in any attribute or text, whether the picture is a block or part of
  // a line.
  expect(editor.view.dom.innerHTML).not.toContain('a.example')
})

test('text typed after pasting a picture does not replace it', () => {
  edit(title('T'), paragraph())
  editor.commands.setTextSelection(4)
  editor.view.pasteHTML('<img src="data:image/png;base64,AA==">', new Event('paste') as ClipboardEvent)
  editor.commands.insertContent('x')
  // If the pasted picture were left selected, "x" would take its place.
  expect(blocks()).toEqual(['titleHeading T', 'image', 'paragraph x'])
})

test('a picture of another text is copied once, and undo does not bring back the old path', async () => {
  const path = () => editor.state.doc.child(1).attrs.absolutePath
  // Only paths of the other note get a copy. For the rest the mock returns undefined, and the path
  // stays.
  copy.mockImplementation(async (path) => (path.includes('/other/') ? '/note/own/a.png' : undefined))
  edit(title('T'), paragraph())
  editor.commands.insertContentAt(3, { type: 'imageUpload', attrs: { absolutePath: '/note/other/a.png' } })
  // Changes the title while the copy is still pending. This moves the picture from 3 to 4, so the
  // new path must not be written to the old position, and the second transaction must not start
  // another copy.
  editor.commands.insertContentAt(1, 'x')
  await vi.waitFor(() => expect(path()).toBe('/note/own/a.png'))
  expect(copy.mock.calls.filter(([path]) => path.includes('/other/'))).toHaveLength(1)
  editor.commands.undo()
  editor.commands.redo()
  // Redo brings back the state after the copy, not the path with which the picture was inserted.
  expect(path()).toBe('/note/own/a.png')
  editor.view.serializeForClipboard(editor.state.doc.slice(0))
  expect(onClipboard).toHaveBeenCalledWith('/note/own/a.png')
})

/** The data of a paste event, by MIME type. */
const pasted = (parts: Record<string, string>) =>
  ({ getData: (type: string) => parts[type] ?? '' }) as unknown as DataTransfer

// Position 1 is in front of the title's "T" and 2 behind it; 4 is the empty paragraph. Blocks
// never enter the title but follow it, while plain lines are joined there with a blank. In a
// paragraph the line break is kept.
test.each([
  ['# One\n- a', 1, ['titleHeading T', 'heading One', 'bulletList a', 'paragraph']],
  ['one\ntwo', 2, ['titleHeading Tone two', 'paragraph']],
  ['# One', 4, ['titleHeading T', 'heading One', 'paragraph']],
  ['one\ntwo', 4, ['titleHeading T', 'paragraph one\ntwo']],
])('%j pasted at %i', (text, position, expected) => {
  edit(title('T'), paragraph())
  editor.commands.setTextSelection(position)
  // True means that pasteText has inserted the text itself; false leaves the event to the ordinary
  // paste.
  expect(pasteText(editor, pasted({ 'text/plain': text }))).toBe(true)
  expect(blocks()).toEqual(expected)
})

test('Markdown that is copied from a tab with a text file is formatted', () => {
  edit(title('T'), paragraph())
  editor.commands.setTextSelection(4)
  const text = '# One\n\n- a'
  // The markup is a bare pre element that only repeats the plain text, so it says nothing about
  // formatting and the Markdown may be read.
  const html = `<meta charset="utf-8"><pre style="overflow-wrap: break-word; white-space: pre-wrap;">${text}</pre>`
  expect(pasteText(editor, pasted({ 'text/plain': text, 'text/html': html }))).toBe(true)
  expect(blocks()).toEqual(['titleHeading T', 'heading One', 'bulletList a', 'paragraph'])
})

test.each([
  ['plain code', { 'text/html': '<pre style="color: black"># a</pre>' }],
  ['a page', { 'text/html': '<table><tr><td># a</td></tr></table>' }],
  ['code', { 'text/html': '<div>x</div>', 'vscode-editor-data': '{"version":1,"mode":"python"}' }],
])('%s keeps its own markup, although a line looks like Markdown', (_, parts) => {
  edit(title('T'), paragraph())
  // The plain text would pass for Markdown because of its second line, so the refusal has to come
  // from the other parts of the clipboard.
  expect(pasteText(editor, pasted({ 'text/plain': 'x\n# a', ...parts }))).toBe(false)
})

test('the headings of a pasted page stay headings below the title', () => {
  edit(title('T'), paragraph())
  editor.commands.setTextSelection(4)
  editor.view.pasteHTML('<h1>One</h1><h2>Two</h2>', new Event('paste') as ClipboardEvent)
  const levels = (editor.getJSON().content as RichTextNode[]).map(({ attrs }) => attrs?.level)
  // Each level moves down by one, since level 1 belongs to the title.
  expect(levels.slice(1, 3)).toEqual([2, 3])
})

test('text pasted into code stays code, and text copied in the editor is pasted unchanged', () => {
  edit(title('T'), { type: 'codeBlock', content: [{ type: 'text', text: 'a' }] }, paragraph())
  // The code begins at 4, so 5 is directly behind its "a".
  editor.commands.setTextSelection(5)
  pasteText(editor, pasted({ 'text/plain': '# comment' }))
  expect(blocks()).toEqual(['titleHeading T', 'codeBlock a# comment', 'paragraph'])
  // ProseMirror writes data-pm-slice when it copies. It marks the markup as the editor's own,
  // which needs no conversion.
  const html = '<h1 data-type="titleHeading" data-pm-slice="0 0 []">Other</h1>'
  expect(pasteText(editor, pasted({ 'text/plain': '# Other', 'text/html': html }))).toBe(false)
  editor.commands.insertContentAt(editor.state.doc.content.size, html)
  // The inserted title is not the first block, so the plugin of TitleHeading turns it into a
  // heading.
  expect(blocks()).toContain('heading Other')
})

const codeBlock = (code: string): RichTextNode => ({
  type: 'codeBlock',
  attrs: { language: 'json' },
  content: [textNode(code)],
})

test('long code has an editor of its own, which draws only the visible lines', () => {
  // Eight characters repeated make 80,000. The mixed line ends matter because CodeMirror normally
  // unifies them, which would shift every later position against the document.
  const code = '[1,\r\n2]\n'.repeat(10_000)
  edit(title('T'), codeBlock(code), paragraph('end'))
  const inner = CodeEditor.findFromDOM(
    editor.view.dom.querySelector<HTMLElement>('.cm-editor') as HTMLElement,
  )
  const codes = () => [editor.state.doc.child(1).textContent, inner?.state.sliceDoc()]
  expect(codes()).toEqual([code, code])
  expect(editor.view.dom.textContent.length).toBeLessThan(10_000)
  // Both changes count from the text before the transaction. The second removes the first "\r\n",
  // at 3 to 5, although an "a" is inserted in front of it.
  inner?.dispatch({
    changes: [
      { from: 0, insert: 'a' },
      { from: 3, to: 5 },
    ],
  })
  const changed = `a${code.slice(0, 3)}${code.slice(5)}`
  expect(codes()).toEqual([changed, changed])
  // One undo in the outer editor takes back both changes, and the inner editor follows.
  editor.commands.undo()
  expect(codes()).toEqual([code, code])
  // Only four characters remain. The code is no longer long, but replacing its editor now would
  // take the caret from the user.
  inner?.dispatch({ changes: { from: 4, to: code.length } })
  expect(codes()).toEqual(['[1,\r', '[1,\r'])
  expect(editor.view.dom.contains(inner?.dom ?? null), 'the caret stays in it').toBe(true)
})

// The code starts at 4. A mere caret gets two blanks where it stands; a selection over several
// lines indents each of them, here with a tab as the code already does. Shift-Tab removes up to
// two blanks, so " b" loses its only one.
test.each([
  ['a\nb', 5, 5, 'Tab', 'a  \nb'],
  ['a\n\tb', 4, 7, 'Tab', '\ta\n\t\tb'],
  ['  a\n b\nc', 4, 10, 'Shift-Tab', 'a\nb\nc'],
])('%j from %i to %i after %s', (code, from, to, key, expected) => {
  edit(title('T'), codeBlock(code), paragraph())
  editor.commands.setTextSelection({ from, to })
  editor.commands.keyboardShortcut(key)
  expect(editor.state.doc.child(1).textContent).toBe(expected)
})

/**
 * An unknown word runs nothing, so a misspelt one shows up only in the expectation that follows.
 */
const command = (word: string) =>
  blockCommands
    .find((one) => one.word === word)
    ?.run(editor.chain())
    .run()

test.each([
  ['note', 2],
  ['markdown-file', 1],
] as const)('the first heading of a %s is of level %i', (mode, level) => {
  // The caret starts in "One", so the command turns that paragraph into the heading.
  open(mode, [title('T'), paragraph('One')])
  command('heading1')
  expect(editor.state.doc.child(1).attrs.level).toBe(level)
})

test.each([
  ['outline', 'tableOfContentsNode'],
  ['picture', 'imageUpload'],
])('after inserting a new %s, typing continues below it', (word, type) => {
  edit(title('T'), paragraph())
  editor.commands.setTextSelection(4)
  command(word)
  editor.commands.insertContent('x')
  // The caret must be in the empty line behind the new block, with the block itself not selected,
  // or "x" would replace it.
  expect(blocks()).toEqual(['titleHeading T', type, 'paragraph x'])
})

test('selected text becomes a formula, without the blank behind it', () => {
  edit(title('T'), paragraph('let x+y be'))
  // Covers "x+y" and the blank behind it: the text starts at 4, and "x" is its fifth character.
  editor.commands.setTextSelection({ from: 8, to: 12 })
  command('formula')
  expect(blocks()[1]).toBe('paragraph let $x+y$ be')
})

test('a column under a merged heading has a handle of its own, and goes alone', () => {
  const cell = (text: string, colspan = 1) => ({
    type: 'tableCell',
    attrs: { colspan },
    content: [paragraph(text)],
  })
  const rows = [[cell('ab', 2), cell('c')], ['1', '2', '3'].map((text) => cell(text))]
  edit(title('T'), { type: 'table', content: rows.map((content) => ({ type: 'tableRow', content })) })
  editor.commands.setTextSelection(7)
  const grips = [...editor.view.dom.querySelectorAll<HTMLElement>('.grip-column')]
  // The first cell spans two columns, so their handles start at 0% and 50% of its width. The third
  // column starts at 0% of its own cell.
  expect(grips.map(({ style }) => style.getPropertyValue('--before'))).toEqual(['0%', '50%', '0%'])
  grips[1]?.dispatchEvent(new MouseEvent('mousedown'))
  expect(editor.view.dom.querySelectorAll('.grip-column.selected')).toHaveLength(1)
  editor.commands.deleteColumn()
  // The middle column takes only the "2" with it; the merged cell "ab" merely becomes narrower.
  expect(editor.state.doc.child(1).textContent).toBe('abc13')
})

test('a list from Word stays a list, with its levels and numbers', () => {
  // Word writes list items as paragraphs. The level is in the style, and the kind of list can be
  // told only from the sign in front of the text.
  const item = (text: string, sign: string, level: number) =>
    `<p class=MsoListParagraph style='font-family:"Aptos";mso-list:l0 level${level} lfo1'><![if !supportLists]><span style='mso-list:Ignore'>${sign}<span>&nbsp;</span></span><![endif]><b>${text}</b></p>`
  const html = `<p>Before</p>${item('one', '·', 1)}${item('two', 'a)', 2)}${item('three', '·', 1)}<p>After</p>${item('next', '3、', 1)}`
  edit(title('T'), paragraph())
  editor.commands.setTextSelection(4)
  const data = pasted({ 'text/plain': 'Before\n1.\tone', 'text/html': html })
  // The plain text has a numbered line, but the markup knows the levels, so the ordinary paste has
  // to take over.
  expect(pasteText(editor, data)).toBe(false)
  editor.view.pasteHTML(html, new Event('paste') as ClipboardEvent)
  const [, , list, , numbered] = editor.getJSON().content as RichTextNode[]
  expect(blocks().slice(0, 5)).toEqual([
    'titleHeading T',
    'paragraph Before',
    'bulletList onetwothree',
    'paragraph After',
    'orderedList next',
  ])
  // The sign "3、" gives the number with which the list starts.
  expect(numbered?.attrs?.start).toBe(3)
  // The item "two" of level 2 becomes a numbered list inside "one", and "three" returns to the
  // outer list.
  expect(list?.content?.map(({ content }) => content?.map(({ type }) => type))).toEqual([
    ['paragraph', 'orderedList'],
    ['paragraph'],
  ])
})

test('pasted code has no empty line at its end', () => {
  edit(title('T'), paragraph())
  editor.commands.setTextSelection(4)
  editor.view.pasteHTML('<pre><code>a\nb\n</code></pre>', new Event('paste') as ClipboardEvent)
  // The line break before the closing tag ends the last line and does not begin another.
  expect(editor.state.doc.child(1).textContent).toBe('a\nb')
})

test('pasted text takes the colours of the note', () => {
  expect(adaptForeignMarkup('<b style="color: black; font-weight: 700">x</b>')).toBe(
    '<b style="font-weight: 700;">x</b>',
  )
})

test.each([
  ['added at the end', ['one', 'two', 'new'], ['one', 'two typed', 'new']],
  ['added at the start', ['new', 'one', 'two'], ['new', 'one', 'two typed']],
  ['taken away', ['two'], ['two typed']],
  ['changed in the same line', ['one', 'too'], ['one', 'too typed']],
])(
  'text that was %s elsewhere is applied while the user types, and the caret stays',
  (_, after, expected) => {
    const document = (texts: string[]) =>
      ({ type: 'doc', content: [title('T'), ...texts.map(paragraph)] }) as RichTextDocument
    const stored = document(['one', 'two'])
    edit(...stored.content)
    // Goes behind "two", where the caret starts. The editor now differs from the stored text, on
    // which the outside change is based.
    editor.commands.insertContent(' typed')
    expect(applyOutsideChanges(editor, stored, document(after))).toBe(true)
    expect(blocks()).toEqual(['titleHeading T', ...expected.map((text) => `paragraph ${text}`)])
    // The caret must still be in the typed paragraph, which reads "two" or "too" depending on the
    // case.
    expect(editor.state.selection.$from.parent.textContent).toMatch(/^t.o typed$/)
    editor.commands.undo()
    // Undo removes only what the user typed; the changes from elsewhere stay.
    expect(blocks()).toEqual([
      'titleHeading T',
      ...expected.map((text) => `paragraph ${text.replace(' typed', '')}`),
    ])
  },
)

test.each([
  ['between paragraphs that were changed elsewhere', ['one', 'two'], ['one changed', 'two', 'there'], 1],
  ['in an empty line that somebody else has filled', ['one', ''], ['one', 'there'], 2],
])('the user goes on writing in a paragraph of his own: %s', (_, before, after, line) => {
  const document = (texts: string[]) =>
    ({ type: 'doc', content: [title('T'), ...texts.map(paragraph)] }) as RichTextDocument
  const stored = document(before)
  edit(...stored.content)
  vi.spyOn(editor.view, 'hasFocus').mockReturnValue(true)
  expect(applyOutsideChanges(editor, stored, document(after))).toBe(true)
  editor.commands.insertContent(' typed')
  const expected = after.toSpliced(line, 1, `${after[line] ?? ''} typed`)
  expect(blocks().slice(1)).toEqual(expected.map((text) => `paragraph ${text}`))
})

test('words that somebody else adds at the caret part no word that is being typed', () => {
  const document = (text: string) =>
    ({ type: 'doc', content: [title('T'), paragraph(text)] }) as RichTextDocument
  edit(...document('bud').content)
  editor.commands.insertContent('g')
  // Both sides have added text behind "bud". The "g" has to come first, with the caret between it
  // and the new words.
  expect(applyOutsideChanges(editor, document('bud'), document('bud (Monday)'))).toBe(true)
  editor.commands.insertContent('et')
  expect(blocks()[1]).toBe('paragraph budget (Monday)')
})

test.each([
  ['adds behind the selection', 'the old', 'the old (Monday)', 'the new (Monday)'],
  ['writes in place of the selection', 'the old days', 'a young child', 'newa young child'],
])('words that somebody else %s are not replaced with it', (_, before, after, expected) => {
  const document = (text: string) =>
    ({ type: 'doc', content: [title('T'), paragraph(text)] }) as RichTextDocument
  edit(...document(before).content)
  // Goes back from the end of the last paragraph to its start and on to the word. For "the old"
  // that is 12 - 1 - 7 + 4 = 8.
  const from = editor.state.doc.content.size - 1 - before.length + before.indexOf('old')
  editor.commands.setTextSelection({ from, to: from + 'old'.length })
  expect(applyOutsideChanges(editor, document(before), document(after))).toBe(true)
  editor.commands.insertContent('new')
  // In the second case the selected word is gone. The selection has to shrink to a caret, or "new"
  // would overwrite the words of the other person.
  expect(blocks()[1]).toBe(`paragraph ${expected}`)
})

/**
 * Tests further up can call this because their callbacks run after the whole module. A table of
 * test.each up there could not.
 */
const textNode = (text: string) => ({ type: 'text', text })

test.each([
  ['T', 'T\n\na\nb\n\nc\nd'],
  ['', 'a\nb\n\nc\nd'],
])('a copied note with the title "%s" is plain text without more empty lines than it has', (name, text) => {
  const items = ['a', 'b'].map((text) => ({ type: 'listItem', content: [paragraph(text)] }))
  const lastLine = { type: 'paragraph', content: [textNode('c'), { type: 'hardBreak' }, textNode('d')] }
  // The empty paragraphs around the list must add no lines of their own: blocks are one empty line
  // apart, list items and line breaks none.
  edit(title(name), paragraph(), { type: 'bulletList', content: items }, paragraph(), lastLine)
  editor.commands.selectAll()
  const { view, state } = editor
  expect(view.serializeForClipboard(state.selection.content()).text).toBe(text)
})

// Names are found by a part of them, without the blank in "标题 2", and by the English word in
// another language.
test.each([
  ['ja', '/見出し', '見出し 1'],
  ['zh', '/列表', '无序列表'],
  ['zh', '/标题2', '标题 2'],
  ['ja', '/head', '見出し 1'],
  ['en', '/numbered', 'Numbered list'],
])('in %s "%s" finds a block by its name', async (language, typed, name) => {
  await instance.changeLanguage(language)
  // The language is shared by all tests of this file, so it is reset even if this one fails.
  onTestFinished(() => void instance.changeLanguage('en'))
  edit(title(''), paragraph(typed))
  editor.commands.setTextSelection(editor.state.doc.content.size - 1)
  const commands = new SlashCommands()
  const coordsAtPos = () => ({ left: 0, top: 0, bottom: 0, right: 0 })
  // Stands in for a view with only the state, the focus and coordinates, since jsdom computes no
  // layout.
  commands.update({ state: editor.state, hasFocus: () => true, coordsAtPos } as unknown as EditorView)
  expect(commands.offered.map((command) => command.name())).toContain(name)
})
