type Keys = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'altKey' | 'shiftKey' | 'metaKey'>

const modifiers = ['Shift', 'Control', 'Meta', 'Alt']

export const isMac = () => globalThis.SIVU?.isMac ?? false

/** Returns for example "Ctrl-Alt-p", with the character that the key writes. */
export const getKeyCombination = (event: Keys) => combine(event, nameOf(event))

/** Returns for example "Ctrl-Alt-KeyP", with the position of the key, which is the same in every keyboard layout. */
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
  const letter = /^Key([A-Z])$/.exec(code)?.[1] // With Alt held, many keys write another character.
  return key.length === 1 && !/[a-z]/.test(key) && letter ? letter.toLowerCase() : key
}
