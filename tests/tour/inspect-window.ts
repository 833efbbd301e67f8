// Finds what a window shows at the moment. The function runs in the window, so it can use nothing from this file.

export interface WindowReport {
  /** The visible texts and those in attributes for assistive technology, each once. */
  texts: string[]
  /** Texts and controls of which a part can't be seen. */
  hidden: string[]
}

/** Leaves out the texts within `excluded`, a selector. */
export function inspectWindow(excluded: string): WindowReport {
  const SPOKEN = ['aria-label', 'aria-description', 'aria-valuetext', 'title', 'placeholder', 'alt']
  const CONTROLS = 'button, a, input, textarea, select, [role="tab"], [role="slider"], [role="switch"]'
  const TOLERANCE_PX = 2
  const texts = new Set<string>()
  const hidden = new Set<string>()
  const styles = new Map<Element, CSSStyleDeclaration>()

  const styleOf = (element: Element) => {
    const style = styles.get(element) ?? getComputedStyle(element)
    styles.set(element, style)
    return style
  }

  /** Returns the side at which the box is cut off and can't be scrolled into view, or "ellipsis" if dots or a title tell. */
  const findHiddenSide = ({ left, right, top, bottom }: DOMRect, element: Element) => {
    const canScroll = { x: false, y: false }
    let isLifted = false // An absolutely positioned element is clipped only by its containing block and what is around that.
    const sideBeyond = (box: Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>, axes = 'xy') => {
      const isIn = (axis: 'x' | 'y') => axes.includes(axis) && !canScroll[axis]
      if (isIn('x') && right > box.right + TOLERANCE_PX) return 'right'
      if (isIn('x') && left < box.left - TOLERANCE_PX) return 'left'
      // Letters are higher than a tight line.
      const slack = TOLERANCE_PX + (bottom - top) / 4
      if (isIn('y') && bottom > box.bottom + slack) return 'bottom'
      if (isIn('y') && top < box.top - slack) return 'top'
    }
    for (let box: Element | null = element; box; box = box.parentElement) {
      const { overflowX, overflowY, position, textOverflow, webkitLineClamp, transform } = styleOf(box)
      const isPlaced = position !== 'static' || transform !== 'none'
      if (!isLifted || isPlaced) {
        const axes = (overflowX === 'visible' ? '' : 'x') + (overflowY === 'visible' ? '' : 'y')
        if (/auto|scroll/.test(overflowX)) canScroll.x = true
        if (/auto|scroll/.test(overflowY)) canScroll.y = true
        const side = axes && sideBeyond(box.getBoundingClientRect(), axes)
        if (side) {
          const hasDots = textOverflow === 'ellipsis' || webkitLineClamp !== 'none'
          return hasDots || box.closest('[title]') ? 'ellipsis' : side
        }
      }
      if (position === 'fixed') break
      if (isPlaced) isLifted = position === 'absolute'
    }
    return sideBeyond({ left: 0, top: 0, right: innerWidth, bottom: innerHeight })
  }

  const noteHidden = (what: string, box: DOMRect, element: Element) => {
    const isOnlyForReaders = box.width <= 1 || box.height <= 1
    const side = isOnlyForReaders ? undefined : findHiddenSide(box, element)
    if (side && side !== 'ellipsis') hidden.add(`${what} is cut at the ${side}`)
  }

  const inspectText = (node: Node, element: Element) => {
    const text = node.nodeValue?.trim()
    if (!text) return
    texts.add(text)
    const range = document.createRange()
    range.selectNodeContents(node)
    noteHidden(`"${text}"`, range.getBoundingClientRect(), element)
  }

  const inspectPlaceholder = (field: HTMLInputElement) => {
    const { font, paddingLeft, paddingRight, textOverflow } = styleOf(field)
    const context = document.createElement('canvas').getContext('2d')
    if (!context || textOverflow === 'ellipsis') return
    context.font = font
    const room = field.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight)
    if (context.measureText(field.placeholder).width > room + TOLERANCE_PX)
      hidden.add(`The placeholder "${field.placeholder}" is cut`)
  }

  const inspect = (element: Element) => {
    for (const name of SPOKEN) {
      const text = element.getAttribute(name)?.trim()
      if (text) texts.add(text)
    }
    if (element.matches(CONTROLS)) {
      const name = element.ariaLabel || element.textContent || element.getAttribute('name') || element.id
      noteHidden(`The ${element.localName} "${name}"`, element.getBoundingClientRect(), element)
    }
    if (element instanceof HTMLInputElement) {
      const isChoice = element.readOnly || element.role === 'combobox'
      if (isChoice && element.value) texts.add(element.value)
      if (!element.value && element.placeholder) inspectPlaceholder(element)
    }
    for (const node of element.childNodes) if (node.nodeType === Node.TEXT_NODE) inspectText(node, element)
  }

  texts.add(document.title)
  const visit = (element: Element) => {
    if (element.matches(`style, script, [inert], ${excluded}`)) return
    const isDrawn = element.checkVisibility({ visibilityProperty: true, opacityProperty: true })
    if (isDrawn) inspect(element)
    // Children of an element with "visibility: hidden" can be visible.
    if (styleOf(element).display !== 'none') for (const child of element.children) visit(child)
  }
  visit(document.body)
  return { texts: [...texts], hidden: [...hidden] }
}
