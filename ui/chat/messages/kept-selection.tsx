import { Component, type ReactNode } from 'react'

type Ends = Pick<Selection, 'anchorNode' | 'anchorOffset' | 'focusNode' | 'focusOffset'>

/** Restores the selection in a growing text, which the browser clears when the text is updated with the next word. */
export class KeptSelection extends Component<{ children: ReactNode }> {
  override getSnapshotBeforeUpdate(): Ends | null {
    const selection = getSelection()
    if (!selection || selection.isCollapsed) return null
    const { anchorNode, anchorOffset, focusNode, focusOffset } = selection
    return { anchorNode, anchorOffset, focusNode, focusOffset }
  }

  override componentDidUpdate(_props: object, _state: object, ends: Ends | null) {
    const selection = getSelection()
    if (!ends || !selection) return
    const { anchorNode, anchorOffset, focusNode, focusOffset } = ends
    const keys = Object.keys(ends) as (keyof Ends)[]
    if (keys.every((key) => selection[key] === ends[key])) return
    if (isPlace(anchorNode, anchorOffset) && isPlace(focusNode, focusOffset))
      selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset)
  }

  override render() {
    return this.props.children
  }
}

/** Whether the position still exists. Text that arrives later can change how the earlier Markdown is drawn. */
function isPlace(node: Node | null, offset: number): node is Node {
  if (!node?.isConnected) return false
  return offset <= (node instanceof Text ? node.length : node.childNodes.length)
}
