import type { Code, Construct, Extension } from 'micromark-util-types'

/** Reads an asterisk between digits as text. As emphasis, "10*20*30 cm" would become "102030 cm". */
const multiplication: Construct = {
  name: 'multiplication',
  tokenize(effects, ok, nok) {
    const { previous } = this
    return (code) => {
      if (!isDigit(previous)) return nok(code)
      effects.enter('data')
      effects.consume(code)
      effects.exit('data')
      return (next) => (isDigit(next) ? ok(next) : nok(next))
    }
  },
}

const isDigit = (code: Code) => code !== null && /\d/.test(String.fromCharCode(code))

const ASTERISK = 42

/** A plugin of remark. */
export function keepMultiplications(this: { data(): { micromarkExtensions?: Extension[] } }) {
  const data = this.data()
  data.micromarkExtensions = [...(data.micromarkExtensions ?? []), { text: { [ASTERISK]: multiplication } }]
}
