// Runs the bundled runtime in the real browser, in an isolated world of a page that requires Trusted Types.
import { mkdtempSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Browser } from '../../../../main/platform/chromium/browser'
import type { Session } from '../../../../main/platform/chromium/session'
import { hashCode } from '../../../common/ids'
import { buildRuntimeScript, WebPageRuntimeClient } from '../session/runtime-client'
import movedNodesSource from './moved-nodes.ts?bundled'
import reactPageSource from './testing/react-page.tsx?bundled'
import type { TextQuoteAnchor } from './types'

let html = ''
/**
 * Paths requested since the last `show`, which tell whether a translation made the page load
 * something.
 */
let requested: string[] = []
/**
 * Serves the current `html` at "/" and an empty answer with status 200 everywhere else, so that a
 * picture or link target in a test needs no file.
 */
const server = createServer(({ url = '' }, response) => {
  requested.push(url)
  // With these headers the page can create no Trusted Types policy, and assigning a plain string
  // to `innerHTML` throws. The runtime has to insert translations in another way.
  const headers = {
    'content-type': 'text/html; charset=utf-8',
    'content-security-policy': "require-trusted-types-for 'script'; trusted-types 'none'",
  }
  response.writeHead(200, headers).end(url === '/' ? `<!doctype html>${html}` : '')
})
const profileFolder = mkdtempSync(join(tmpdir(), 'sivu-page-runtime-'))
let browser: Browser
let page: Session
let frameId: string

beforeAll(async () => {
  // Port 0 lets the system pick a free port, which `show` reads back from the server.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  browser = new Browser({ profileFolder, isHeadless: true, args: ['--no-startup-window'] })
  frameId = (await browser.connection.browser.send('Target.createTarget', { url: 'about:blank' })).targetId
  page = await browser.connection.attach(frameId)
  await page.send('Page.enable')
})

afterAll(async () => {
  await browser.close()
  server.close()
  await rm(profileFolder, { recursive: true, maxRetries: 5 })
})

async function show(markup: string) {
  html = markup
  // The listener is registered before the navigation starts, because the event could otherwise
  // pass unnoticed.
  const loaded = new Promise((resolve) => page.on('Page.loadEventFired', resolve))
  await page.send('Page.navigate', { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/` })
  await loaded
  // Forgets the requests of the loading itself, so that only later ones are left to check.
  requested = []
}

/**
 * An isolated world shares the DOM with the page but has its own globals. A navigation destroys
 * its context, so the id is requested anew for each script. Within one page the same name leads to
 * the same world, which the printing test needs for its replaced `print`.
 */
async function run(script: string) {
  const { executionContextId } = await page.send('Page.createIsolatedWorld', { frameId, worldName: 'sivu' })
  return page.evaluate(script, { contextId: executionContextId })
}

const runtime = new WebPageRuntimeClient(run)
/**
 * Runs in the page's own world, where variables set by the scripts of the page are visible.
 */
const markupOf = (selector: string) => page.evaluate(`document.querySelector('${selector}').innerHTML`)
/**
 * Repeats the formula of `blocks.ts`, so that a changed format of the ids makes a test fail.
 */
const idOf = (text: string) => `sivu-${Math.abs(hashCode(text)).toString(16)}`

/**
 * Texts belong to blocks by their order in the document. Blocks without a text get an empty one.
 */
async function translate(...texts: string[]) {
  const blocks = await runtime.extractBlockMarkup()
  return runtime.applyTranslations(
    blocks.map(({ blockId }, index) => ({ blockId, text: texts[index] ?? '' })),
  )
}

test('the visible blocks of the first article are listed, with ids from their place and text', async () => {
  // Only "Head", the list item and its paragraph may remain. The others stand outside the first
  // article, are empty or hidden, or have a class that `SKIPPED_CLASSES` matches in any case.
  await show(`<title> A  page </title><link rel="canonical" href="/c"><meta name="description" content=" a  b">
    <p>Outside</p><article><h2>Head</h2><p> </p><p class="SideBar">no</p><p hidden>no</p><p style="opacity: 0">no</p>
    <ul><li><p>One <b>two</b><style>b {}</style></p></li></ul></article><article><p>Second</p></article>`)
  const { meta, document } = await runtime.getSnapshot()

  expect(meta).toMatchObject({ title: 'A page', canonicalUrl: '/c', description: 'a b' })
  expect(await runtime.getMeta()).toEqual(meta)
  // The list item and the paragraph in it have the same text but are two blocks. The style element
  // is missing from the markup of both.
  expect(document.blocks.map(({ role, text, html }) => [role, text, html])).toEqual([
    ['heading', 'Head', 'Head'],
    ['list-item', 'One two', '<p>One <b>two</b></p>'],
    ['paragraph', 'One two', 'One <b>two</b>'],
  ])
  const domPath = 'body>article:nth-of-type(1)>h2:nth-of-type(1)'
  expect(document.blocks[0]).toMatchObject({ domPath, blockId: idOf(`${domPath}::Head`) })
  // The page id comes from the canonical address exactly as written in the attribute, not from a
  // resolved one.
  expect(document).toMatchObject({ pageId: idOf('/c'), blockCount: 3 })
})

// Each row has a name, the translation and the markup that should remain. Without the third value
// the translation must stay unchanged.
test.each([
  ['its own markup', '<a href="/a" title="Titel">Eins</a> <img src="/own">', undefined],
  ['a handler', '<img src="/own" onerror="fetch(`/hit`)">', '<img src="/own">'],
  ['a handler that the block had', '<a href="/a" onclick="go()">x</a>', '<a href="/a">x</a>'],
  ['other addresses', '<a href="/evil">x</a><img src="/hit">', '<a>x</a><img>'],
  ['an address in another role', '<img src="/a">', '<img>'],
  ['scripts and styles', 'x<script>fetch("/hit")</script><style>@import "/hit";</style>', 'x'],
  ['other elements', '<form action="/hit"><button>x</button></form><iframe src="/hit"></iframe>', 'x'],
])('of a translation with %s only what the block had is kept', async (_name, text, kept = text) => {
  // The link and the picture of this block set the limit: an address is kept only on the kind of
  // element that had it here, so "/a" is dropped from a picture.
  await show('<p><a href="/a" title="Title" onclick="go()">One</a> <img src="/own"></p>')
  expect(await translate(text)).toBe(1)
  expect(await markupOf('p')).toBe(kept)
  // This request starts after any that the translated markup would have caused, which gives one
  // for "/hit" time to be recorded before the check.
  await page.evaluate('fetch("/last")')
  expect(requested).not.toContain('/hit')
})

test('switching back after two translations puts the very nodes back, nested ones too', async () => {
  // The script keeps a reference to the original `b` element, because equal markup would not show
  // whether the node itself came back.
  await show('<li><p><b>One</b></p></li><script>window.bold = document.querySelector("b")</script>')
  // Without a translation there is nothing to restore, and the count is 0.
  expect(await runtime.restoreOriginalContent()).toBe(0)
  expect(await translate('<p><b>Eins</b></p>', '<b>Eins</b>')).toBe(2)
  expect((await runtime.extractDocument()).articleHtml).toContain('data-sivu-original-html')
  // Translates again without switching back, so the page now shows a translation in place of a
  // translation. Restoring must still lead to the original and not to "Eins".
  await translate('<p>Un</p>')
  expect(await page.evaluate('document.body.innerText.trim()')).toBe('Un')

  expect(await runtime.restoreOriginalContent()).toBe(1)
  expect(await page.evaluate('document.querySelector("li > p > b") === bold')).toBe(true)
  expect(await markupOf('body')).not.toContain('data-sivu-original-html')
})

test('text outside paragraphs is translated too, without its controls, and comes back as it was', async () => {
  // Covers a `div` that is all text, text beside a paragraph, a button, a dash without letters, a
  // hidden element, and a `div` whose inline-like display still contains a separate block.
  const markup = `<div>One <b>two</b></div><div>Three<br>four <p>Five</p><button>Six</button> - <div hidden>no</div></div>
    <div style="display: contents">Seven<div><span>Eight</span></div></div>`
  await show(`<main>${markup}</main><script>window.button = document.querySelector("button")</script>`)
  const before = await markupOf('main')
  const blocks = await runtime.extractBlockMarkup()
  expect(blocks.map(({ html }) => html.trim())).toEqual([
    'One <b>two</b>',
    'Three<br>four',
    'Five',
    'Six',
    'Seven',
    '<span>Eight</span>',
  ])
  // The first extraction has put wrappers into the page. The second must recognize them as the
  // same blocks with the same ids and not wrap them again.
  expect(await runtime.extractBlockMarkup()).toEqual(blocks)

  // Each text is the index of its block, so the visible result shows the order. The dash belongs
  // to no block and stays between 3 and 4.
  await runtime.applyTranslations(blocks.map(({ blockId }, index) => ({ blockId, text: `${index}` })))
  expect(await page.evaluate('document.querySelector("main").innerText.replace(/\\s+/g, " ")')).toBe(
    '0 1 2 3 - 4 5',
  )
  // Only the text in the button is translated. The element stays the same node and so keeps its
  // listeners.
  expect(await page.evaluate('document.querySelector("button") === button')).toBe(true)
  await runtime.restoreOriginalContent()
  // Apart from the ids, which stay on the elements, nothing may differ from the markup before, so
  // the wrappers have to be gone as well.
  expect(String(await markupOf('main')).replace(/ data-sivu-block-id="[^"]*"/g, '')).toBe(before)
})

// The optional last value is a selector that must still match after the extraction. It stands for
// a style of the site that a wrapper in the wrong place would break, such as `nav > a`.
test.each([
  ['a menu', '<nav><a>One</a> <a>Two</a><button></button></nav>', ['One', 'Two'], 'nav > a'],
  ['paragraphs between empty lines', '<div>One<br>two<br> <br>Three</div>', ['One<br>two', 'Three']],
  ['a class that cuts off what is too wide', '<div class="overflow-hidden">One</div>', ['One']],
  ['the symbol of an icon font', '<a><i aria-hidden="true">search</i> One</a>', ['One']],
  ['a comment', '<div><!-- No --><p>One</p></div>', ['One'], 'p:first-child'],
])('of text outside paragraphs, %s is read right', async (_name, markup, expected, styled = 'main') => {
  await show(`<main>${markup}</main>`)
  // Whitespace at the edges is no part of what these cases check.
  expect((await runtime.extractBlockMarkup()).map(({ html }) => html.trim())).toEqual(expected)
  expect(await page.evaluate(`document.querySelector('${styled}') !== null`)).toBe(true)
})

test('a block whose text the site has replaced meanwhile keeps it', async () => {
  await show('<p>Old</p>')
  const { blocks } = await runtime.extractDocument()
  // The id on the element still fits, but the text is no longer the one collected with it. The
  // translation of "Old" must therefore not be applied, and the count is 0.
  await page.evaluate('document.querySelector("p").textContent = "New"')
  expect(await runtime.applyTranslations(blocks.map(({ blockId }) => ({ blockId, text: 'Alt' })))).toBe(0)
  expect(await markupOf('p')).toBe('New')
})

test('a translated page made with React goes on changing its text, and switching back keeps the changes', async () => {
  await show('<main></main>')
  // The development build of React reads `process.env.NODE_ENV`, which a browser does not have.
  await page.evaluate(`globalThis.process = { env: { NODE_ENV: 'development' } }; (${reactPageSource})()`)
  const click = () => page.evaluate('document.querySelector("button").click()')
  const shown = () => page.evaluate('document.body.innerText.replace(/\\s+/g, " ")')
  const before = 'Whales Ada like them 1 comments Hers The end. Like'
  const after =
    'Liked whales You and Ada like them a lot 2 comments (new) Mine Hers Mine is new.The end. Like'
  // React can render after the script has returned, so the text is polled.
  await expect.poll(shown).toBe(before)

  // Runs in the page's own world, where React calls the DOM methods, and twice, because a second
  // run must do no harm.
  for (let count = 0; count < 2; count++) await page.evaluate(`(${movedNodesSource})()`)
  await translate('0', '1', '2', '3', '4', '5')
  expect(await shown()).toBe('0 1 2 3 4 5')
  // The click changes the state of the component. Texts that React rewrites appear in their new
  // wording, while 3 and 5, which it does not touch, stay translated.
  await click()
  await expect
    .poll(shown)
    .toBe('Liked whales You and Ada like them a lot 2 comments (new) Mine 3 Mine is new.The end. 5')
  // React goes back to its first state, but the translations it has overwritten do not return.
  await click()
  await expect.poll(shown).toBe('Whales Ada like them 1 comments 3 The end. 5')
  // The page is in the changed state when it is switched back, so the result must be the changed
  // text without any number, not the text from before the translation.
  await click()
  await runtime.restoreOriginalContent()
  expect(await shown()).toBe(after)
  // A last click shows that React still controls the restored nodes.
  await click()
  await expect.poll(shown).toBe(before)
})

test('switching back removes a translation also where text in it is marked', async () => {
  await show('<p>One whale sings</p>')
  await translate('Ein Wal singt')
  const anchor = { type: 'text-quote', exact: 'Wal' } as const
  // The mark splits the translated text into several nodes, so the block no longer has the content
  // that the translation gave it.
  await runtime.restoreAnnotations([{ id: 'a', type: 'highlight', anchor }])
  await runtime.restoreOriginalContent()
  expect(await markupOf('p')).toBe('One whale sings')
})

test('switching back removes a translation also where the site has changed a number in it', async () => {
  await show('<p>It is <b id="clock">1</b> now</p><h1>Old</h1>')
  await translate('Es ist <b id="clock">1</b> Uhr', 'Alt')
  // The id makes `clock` a global variable of the page. In the paragraph only a part of the
  // translation changes, in the heading all of its text.
  await page.evaluate('clock.textContent = 2; document.querySelector("h1").firstChild.data = "New"')
  await runtime.restoreOriginalContent()
  // The changed number goes away with the rest of the translation, and the original 1 returns.
  expect(await markupOf('p')).toBe('It is <b id="clock">1</b> now')
  // The heading got a whole new text from the site, and this is kept instead of "Old".
  expect(await markupOf('h1')).toBe('New')
})

test('a site can replace translated text, and remove all between two empty texts', async () => {
  await show('<main><p>One</p>Two</main>')
  // The braces keep the constants local to this script. Afterwards `main` contains the paragraph,
  // "Zero", the empty `start`, "Two", a rule, "Three" and the empty `end`. The empty texts stand
  // for the markers that a framework such as Vue leaves around its content.
  await page.evaluate(`{
    const main = document.querySelector('main'), [start, end] = [new Text(), new Text()], { lastChild } = main
    lastChild.before('Zero', start)
    main.append(document.createElement('hr'), 'Three', end)
    window.replaceText = () => void main.replaceChild(new Text('Four'), lastChild)
    window.removeAll = () => { while (start.nextSibling !== end) start.nextSibling.remove() }
  }`)
  await page.evaluate(`(${movedNodesSource})()`)
  // There are four blocks, because "Zero" and "Two" are separated by the empty text between them.
  await translate('1', '2', '3', '4')
  // The site still holds the original node "Two" and names `main` as its parent, although the
  // translation has taken its place. "Four" must appear where 3 was.
  await page.evaluate('replaceText()')
  expect(await page.evaluate('document.body.innerText.replace(/\\s+/g, " ")')).toBe('1 2Four 4')
  // The loop walks from `start` to `end` by siblings, so it ends properly only if both are still
  // children of the same parent.
  await page.evaluate('removeAll()')
  expect(await page.evaluate('document.body.innerText.replace(/\\s+/g, " ")')).toBe('1 2')
})

test('a site can move translated text, and add some before what follows it', async () => {
  await show('<main>One <b>two</b><p>Three</p></main>')
  // The site keeps references to its own nodes from before the translation, as a framework does,
  // and later moves them by these.
  await page.evaluate(`{
    const main = document.querySelector('main'), [one, two] = main.childNodes
    window.change = () => {
      main.moveBefore(two, one)
      main.insertBefore(new Text('new'), one.nextSibling)
    }
  }`)
  await page.evaluate(`(${movedNodesSource})()`)
  await translate('1', '3')
  await page.evaluate('change()')
  // Moving the original nodes brings back their text in the new order in place of 1, while the
  // paragraph that was not touched keeps its 3.
  expect(await page.evaluate('document.body.innerText.replace(/\\s+/g, " ")')).toBe('twoOne new 3')
})

test('links stay in the view, also those that come later', async () => {
  await show('<a target="_blank"></a><a></a>')
  // Only the first link has the target that is replaced, so the count is 1.
  expect(await runtime.ensureLinkPolicy()).toBe(1)
  // The observer reacts in a microtask, so the target is corrected before the next script reads
  // the markup.
  await page.evaluate('document.body.lastChild.target = "_blank"')
  expect(await markupOf('body')).toBe('<a target="_self"></a><a target="_self"></a>')
})

test('a selection is found again by its offsets or its context, and painted across elements', async () => {
  await show('<p>a cat sat; the <b>cat</b> sat down</p>')
  expect(await runtime.getSelectionAnchor()).toBeNull()
  // The selection starts before the space in front of "cat" and ends after the one behind "sat".
  // Both spaces must be missing from `exact` and counted in the context instead.
  await run(`{ const [before, , after] = document.querySelector('p').childNodes
    getSelection().setBaseAndExtent(before, 14, after, 5) }`)
  const anchor = (await runtime.getSelectionAnchor()) as TextQuoteAnchor
  expect(anchor).toEqual({
    type: 'text-quote',
    exact: 'cat sat',
    prefix: 'a cat sat; the ',
    suffix: ' down',
    domPath: 'body>p:nth-of-type(1)',
    startOffset: 15,
    endOffset: 22,
  })

  const marked = () => page.evaluate('[...document.querySelectorAll("mark")].map((mark) => mark.textContent)')
  const { prefix: _prefix, suffix: _suffix, ...byOffsets } = anchor
  // The first anchor has no context and is found by its offsets. In the second the offsets cover
  // "a c", so the context must decide: "cat sat" at 2 scores 1.98, the one at 15 scores 4 + 4 +
  // 1.85 = 9.85.
  for (const found of [byOffsets, { ...anchor, startOffset: 0, endOffset: 3 }]) {
    const annotations = [
      { id: 'a', type: 'note', anchor: found },
      { id: 'b', type: 'highlight', anchor: { ...anchor, exact: '' } },
    ]
    // The annotation with the empty quotation counts as requested but is not drawn.
    expect(await runtime.restoreAnnotations(annotations)).toEqual({ requestedCount: 2, appliedCount: 1 })
    // The quotation crosses the end of the `b` element, so it needs one mark in each text node.
    // The second round must not leave the marks of the first.
    expect(await marked()).toEqual(['cat', ' sat'])
  }
  // An empty list removes all marks, and the text pieces are joined again.
  await runtime.restoreAnnotations([])
  expect(await markupOf('p')).toBe('a cat sat; the <b>cat</b> sat down')
})

test('printing answers before its dialog closes, and an unknown action is null', async () => {
  await show('<p>One</p>')
  // The replacement is made in the runtime's world, and the title it sets is visible to the page
  // through the shared DOM.
  await run('void (window.print = () => { document.title = "printed" })')
  expect(await runtime.printPage()).toBe(true)
  await expect.poll(() => page.evaluate('document.title')).toBe('printed')
  // Every object inherits a property of this name, so a plain lookup in the table of actions would
  // find a function.
  expect(await run(buildRuntimeScript({ action: 'constructor' }))).toBeNull()
})
