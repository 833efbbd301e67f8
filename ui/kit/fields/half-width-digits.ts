import type { CompositionEvent, InputEvent } from 'react'

/**
 * Number fields drop the full-width digits that Chinese and Japanese keyboards type. With these handlers such a field
 * reads them as digits, once the input method has finished: a change before would make it type them again.
 */
export const acceptsFullWidthDigits = {
  onInputCapture(event: InputEvent<HTMLInputElement>) {
    if (event.nativeEvent.isComposing) event.stopPropagation()
    else replaceFullWidthDigits(event.currentTarget)
  },
  onCompositionEnd({ currentTarget }: CompositionEvent<HTMLInputElement>) {
    currentTarget.dispatchEvent(new Event('input', { bubbles: true }))
  },
}

function replaceFullWidthDigits(field: HTMLInputElement) {
  const text = field.value.normalize('NFKC')
  if (text === field.value) return
  // React ignores an input event when the text equals what was last set through the element's own property.
  const { set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value') as PropertyDescriptor
  set?.call(field, text)
}
