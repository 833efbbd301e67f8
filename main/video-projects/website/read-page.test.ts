/*
 * Feeds small HTML strings and byte sequences directly to `readPage` and `decodePage`, without a
 * server or thread. The first tests cover what is extracted from a rich page and from barely any
 * markup; the last covers which source decides the encoding.
 */
import { expect, test } from 'vitest'
import { decodePage } from './decode-page'
import { readPage } from './read-page'

const address = 'https://example.org/blog/post'
/**
 * The topic makes sentences distinguishable, so a test can tell whether text came from the menu or
 * the article.
 */
const sentence = (topic: string) => `${topic} keep whole streets cool in summer, day and night.`
const read = (html: string, findsArticle = true) => readPage({ html, address, findsArticle })

test('takes the article, its lists and the pictures of the page, and leaves navigation out', () => {
  const page =
    read(`<html><head><base href="/pictures/"><title>Blog</title><meta property="og:description" content=" How trees &amp; people live "></head>
    <body><nav><a>Home</a><img src="/logo.png"><p>${sentence('Menus')}</p></nav>
    <article><h1>Trees</h1>${`<p>${sentence('Trees')}</p>`.repeat(8)}<ul><li>Six degrees cooler</li><li>short</li></ul>
    <blockquote>A tree is a slow machine.</blockquote><img src="data:image/gif;base64,R0" data-src="street.png"><img alt=""></article></body></html>`)
  // The list item "short" and the logo in the navigation are left out. The street picture is taken
  // from `data-src` because its `src` holds only inline data, and it is resolved against the
  // `<base>` address instead of the page's own.
  expect(page).toMatchObject({
    title: 'Blog',
    description: 'How trees & people live',
    bullets: ['Six degrees cooler'],
    quotes: ['A tree is a slow machine.'],
    imageUrls: ['https://example.org/pictures/street.png'],
  })
  // Identical paragraphs are all kept; a ninth would be the one from the menu.
  expect(page.paragraphs).toHaveLength(8)
  expect(page.text).toContain('day and night. Trees keep')
  expect(page.text).not.toContain('Menus')
})

test.each([
  ['without its outer tags', `<h2>Trees</h2><p>${sentence('Trees')}</p>`, 'Trees'],
  ['that is plain text', sentence('Trees'), 'example.org'],
  ['that is empty', '', 'example.org'],
])('reads a page %s', (_what, html, title) => {
  // Both modes must cope, because `fetchWebsiteContent` reads again without the article search
  // when the first attempt fails.
  for (const findsArticle of [true, false]) {
    const page = read(html, findsArticle)
    expect(page.text).toContain(html && sentence('Trees'))
    // The two modes may differ in the title: either the expected one or the host name is accepted.
    expect([title, 'example.org']).toContain(page.title)
  }
})

// The cases follow the order of precedence: the byte order mark beats a different charset in the
// header, and the meta tag counts when the header names none. An unknown name falls back to UTF-8.
test.each([
  ['its server', [0xd6, 0xd0], 'text/html; charset=GBK', '中'],
  ['its meta tag', [...Buffer.from('<meta charset="shift_jis">'), 0x93, 0xfa], 'text/html', '日'],
  ['its byte order mark', [0xff, 0xfe, 0x2d, 0x4e], 'text/html; charset=gbk', '中'],
  ['nobody, or one that does not exist', [...Buffer.from('é')], 'text/html; charset=klingon', 'é'],
])('a page is decoded as %s says', (_who, bytes, contentType, text) => {
  // Looks for a part of the result, since the meta tag stays in the decoded text.
  expect(decodePage(Uint8Array.from(bytes), contentType)).toContain(text)
})
