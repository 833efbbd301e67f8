/**
 * Returns whether the element takes typed text, so that shortcuts must leave its keys alone. Elements of other frames
 * are instances of other classes, so `instanceof` would fail for them.
 */
export function isEditable(target: EventTarget | null): boolean {
  const field = closest(target, 'input, textarea, [contenteditable]:not([contenteditable="false"])')
  return Boolean(field) && !(field as HTMLInputElement).matches('input:is([type=range], [type=checkbox])')
}

export const closest = (target: EventTarget | null, selector: string) =>
  (target as Partial<Element> | null)?.closest?.<HTMLElement>(selector) ?? null

/**
 * Moves the focus after the delay, unless the user has entered another field by then. In a busy window keys are handled
 * before timers, so even a delay of 0 is long enough for that.
 */
export function moveFocusLater(move: () => void, delayMs = 0) {
  const before = document.activeElement
  setTimeout(() => {
    const active = document.activeElement
    if (active === before || !isEditable(active)) move()
  }, delayMs)
}
