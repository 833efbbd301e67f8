// Runs among the scripts of a site whose page is translated. It is bundled apart from the rest of the page runtime, which an
// isolated world keeps away from the site's own `Node`.
import { WRAPPER_TAG } from './dom'

/**
 * Lets the site go on changing text that a translation has moved into a wrapper. React asks the element where it has put a
 * text to remove it, or to insert another before it. When that throws, React removes the whole page.
 */
export default function acceptMovedNodes() {
  const site = window as { __sivuAcceptsMovedNodes?: true }
  if (site.__sivuAcceptsMovedNodes) return
  site.__sivuAcceptsMovedNodes = true

  const { insertBefore, removeChild, replaceChild } = Node.prototype
  const parentOf = (child: Node | null, expected: Node): Node =>
    child?.parentElement?.localName === WRAPPER_TAG ? child.parentElement : expected
  Node.prototype.insertBefore = function <Added extends Node>(this: Node, node: Added, next: Node | null) {
    return insertBefore.call(parentOf(next, this), node, next) as Added
  }
  const { moveBefore } = Element.prototype
  // Preact moves nodes with this method, which older browsers lack. It fails for text that a translation has replaced.
  if (moveBefore)
    Element.prototype.moveBefore = function (node, next) {
      const parent = parentOf(next, this)
      const canMove = node.getRootNode() === parent.getRootNode()
      ;(canMove ? moveBefore : insertBefore).call(parent, node, next)
    }
  Node.prototype.removeChild = function <Removed extends Node>(this: Node, child: Removed) {
    return removeChild.call(parentOf(child, this), child) as Removed
  }
  Node.prototype.replaceChild = function <Removed extends Node>(this: Node, node: Node, child: Removed) {
    return replaceChild.call(parentOf(child, this), node, child) as Removed
  }
}
