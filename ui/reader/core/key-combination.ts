type Keys = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'altKey' | 'shiftKey' | 'metaKey'>

const modifiers = ['Shift', 'Control', 'Meta', 'Alt']

export const isMac = () => globalThis.SIVU?.isMac ?? false

/** Such as "Ctrl-Alt-p": what is written on the key. */
export const getKeyCombination = (event: Keys) => combine(event, nameOf(event))

/** Such as "Ctrl-Alt-KeyP": the place of the key, the same on every layout. */
export const getCodeCombination = (event: Keys) => (isModifier(event) ? '' : combine(event, event.code))

const isModifier = ({ key }: Keys) => modifiers.includes(key)

const combine = ({ metaKey, ctrlKey, altKey, shiftKey }: Keys, name: string) =>
  [isMac() && metaKey && 'Cmd', ctrlKey && 'Ctrl', altKey && 'Alt', shiftKey && 'Shift', name]
    .filter(Boolean)
    .join('-')

function nameOf(event: Keys): string {
  const { key, code } = event
  if (isModifier(event)) return ''
  if (key === ' ') return 'Space'
  if (/^[A-Z]$/.test(key)) return key.toLowerCase()
  const letter = /^Key([A-Z])$/.exec(code)?.[1] // with Alt held, many keys write something else
  return key.length === 1 && !/[a-z]/.test(key) && letter ? letter.toLowerCase() : key
}
