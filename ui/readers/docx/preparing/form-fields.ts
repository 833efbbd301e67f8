// Writes the state of check boxes and drop-down lists in forms as text. Word draws it, and the file has no text for it.
import { elementsOf, isOn, wordAttribute, wordElement } from './word-elements'

export function writeFormFields(source: Document) {
  for (const field of elementsOf(source, 'ffData')) {
    const text = stateOf(field)
    if (text) field.parentElement?.replaceWith(wordElement(source, 't', {}, text))
  }
}

function stateOf(field: Element): string | undefined {
  const find = (selector: string) => field.querySelector(selector)
  if (find('checkBox')) {
    const state = find('checkBox > checked') ?? find('checkBox > default')
    return state && isOn(state) ? '☒' : '☐'
  }
  const chosen = wordAttribute(find('ddList > result') ?? find('ddList > default'), 'val') ?? '0'
  return wordAttribute(field.querySelectorAll('ddList > listEntry')[Number(chosen)], 'val')
}
