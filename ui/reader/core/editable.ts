/** Whoever types there has use for every key. Also for elements of other frames, which know other classes. */
export function isEditable(target: EventTarget | null): boolean {
  const field = closest(target, 'input, textarea, [contenteditable]:not([contenteditable="false"])')
  return Boolean(field) && !(field as HTMLInputElement).matches('input:is([type=range], [type=checkbox])')
}

export const closest = (target: EventTarget | null, selector: string) =>
  (target as Partial<Element> | null)?.closest?.<HTMLElement>(selector) ?? null
