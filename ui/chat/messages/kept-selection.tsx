import { Component, type ReactNode } from 'react'

type Ends = Pick<Selection, 'anchorNode' | 'anchorOffset' | 'focusNode' | 'focusOffset'>

/** A growing text is written anew with each word, and the browser then forgets what was selected in it. */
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

/** A sign that comes later can turn a text into something else. */
function isPlace(node: Node | null, offset: number): node is Node {
  if (!node?.isConnected) return false
  return offset <= (node instanceof Text ? node.length : node.childNodes.length)
}
