interface Request {
  ids: string[]
  /** All that can be selected, in the order of the pages. */
  all: string[]
  selected: string[]
  shift: boolean
  /** Ctrl, or Cmd on macOS. */
  mod: boolean
  fromView: boolean
  /** No event asked for it: the focus has moved. */
  isByItself: boolean
  pointerDown: boolean
}

/** The selection after a request, in the order of choosing; undefined when the request does not count. */
export function nextSelection(request: Request): string[] | undefined {
  const { ids, all, selected, shift, mod, fromView, isByItself, pointerDown } = request
  const [id] = ids
  if (selected.length) {
    if (!ids.length && fromView && (shift || mod)) return undefined // missed while choosing several
    if (isByItself && !shift && mod && !pointerDown) return undefined // a shortcut, not a choice
  }
  if (ids.length !== 1 || !id || !all.includes(id) || !selected.length) return ids
  if (shift) return [...selected, ...between(all, selected, id)]
  if (!mod) return ids
  return selected.includes(id) ? selected.filter((other) => other !== id) : [...selected, id]
}

/** What lies between the selection and the new one, or from the last chosen one to one within. */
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
