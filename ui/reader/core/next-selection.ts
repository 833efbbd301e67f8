interface Request {
  ids: string[]
  /** The ids of all selectable annotations in page order. */
  all: string[]
  selected: string[]
  shift: boolean
  /** Ctrl, or Cmd on macOS. */
  mod: boolean
  fromView: boolean
  /** The request comes from a change of focus, not from an event of the user. */
  isFromFocus: boolean
  pointerDown: boolean
}

/** Returns the new selection in the order of selecting, or undefined if the request changes nothing. */
export function nextSelection(request: Request): string[] | undefined {
  const { ids, all, selected, shift, mod, fromView, isFromFocus, pointerDown } = request
  const [id] = ids
  if (selected.length) {
    // The user missed an annotation while selecting several.
    if (!ids.length && fromView && (shift || mod)) return undefined
    if (isFromFocus && !shift && mod && !pointerDown) return undefined // The focus was moved by a shortcut.
  }
  if (ids.length !== 1 || !id || !all.includes(id) || !selected.length) return ids
  if (shift) return [...selected, ...between(all, selected, id)]
  if (!mod) return ids
  return selected.includes(id) ? selected.filter((other) => other !== id) : [...selected, id]
}

/**
 * Returns the ids to add: those from the selection to the new id or, if the new id lies within the selection, the
 * unselected ones from the last selected id to it.
 */
function between(all: string[], selected: string[], id: string): string[] {
  const target = all.indexOf(id)
  const indexes = selected.map((one) => all.indexOf(one)).filter((index) => index >= 0)
  if (!indexes.length) return [id]
  const [lowest, highest, last] = [Math.min(...indexes), Math.max(...indexes), indexes.at(-1) as number]
  if (target < lowest) return all.slice(target, lowest)
  if (target > highest) return all.slice(highest + 1, target + 1)
  return all
    .slice(Math.min(target, last), Math.max(target, last) + 1)
    .filter((one) => !selected.includes(one))
}
