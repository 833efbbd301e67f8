// The reading of Chinese characters, which stands above them. The renderer doesn't know it, so it gets the characters
// and their reading as ordinary text, and they are put together in what it has drawn.
import { elementsOf, wordElement } from './word-elements'

/** The renderer makes a class of the style's name. */
const READING_STYLE = 'sivu-reading'

export function separateFurigana(source: Document) {
  for (const ruby of elementsOf(source, 'ruby')) {
    const [reading, characters] = ['rt', 'rubyBase'].map((name) => ruby.getElementsByTagNameNS('*', name)[0])
    const run = ruby.parentElement
    const properties = characters?.querySelector('rPr')
    const text = (element: Element | undefined) =>
      wordElement(
        source,
        't',
        {},
        [...(element?.querySelectorAll('t') ?? [])].map((one) => one.textContent).join(''),
      )
    const style = wordElement(source, 'rPr', {}, wordElement(source, 'rStyle', { val: READING_STYLE }))
    run?.before(
      wordElement(source, 'r', {}, ...(properties ? [properties] : []), text(characters)),
      wordElement(source, 'r', {}, style, text(reading)),
    )
    ruby.remove()
  }
}

export function joinFurigana(pages: Document) {
  for (const reading of pages.querySelectorAll(`.docx_${READING_STYLE}`)) {
    const characters = reading.previousElementSibling
    if (!characters) continue
    const [ruby, rt] = ['ruby', 'rt'].map((name) => pages.createElement(name)) as [HTMLElement, HTMLElement]
    rt.textContent = reading.textContent
    characters.before(ruby)
    ruby.append(characters, rt)
    reading.remove()
  }
}
