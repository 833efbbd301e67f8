import { type InterfaceLanguage, interfaceLanguages } from './interface-languages'

/** Takes a code like "de", "zh_cn" or "en-US". Returns an unknown code unchanged. */
export function languageName(code: string, interfaceLanguage: InterfaceLanguage): string {
  try {
    const names = new Intl.DisplayNames(interfaceLanguages[interfaceLanguage].tag, { type: 'language' })
    return names.of(code.replace('_', '-')) ?? code
  } catch {
    return code // DisplayNames throws for texts that don't have the form of a code, like "auto".
  }
}
