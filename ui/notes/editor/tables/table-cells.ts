import type { Attributes } from '@tiptap/core'
import { TableCell as Cell, TableHeader as Header } from '@tiptap/extension-table'

/** A cell stores its whole style but shows only the colour: other styles can cover the window or load web addresses. */
const style: Attributes[string] = {
  default: null,
  parseHTML: (element) => element.getAttribute('style'),
  renderHTML: ({ style }) => {
    const probe = document.createElement('td').style
    probe.cssText = typeof style === 'string' ? style : ''
    return probe.backgroundColor ? { style: `background-color: ${probe.backgroundColor}` } : {}
  },
}

export const TableCell = Cell.extend({
  addAttributes() {
    return { ...this.parent?.(), style }
  },
})

export const TableHeader = Header.extend({
  addAttributes() {
    return { ...this.parent?.(), style }
  },
})
