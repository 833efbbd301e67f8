import { storeMessage } from '../../common/texts'

const BYTE_ORDER_MARKS = [
  { mark: [0xff, 0xfe], encoding: 'utf-16le' },
  { mark: [0xfe, 0xff], encoding: 'utf-16be' },
]

/** Throws for text in an encoding that nothing names: it would be read aloud as rubbish. */
export function decodeText(bytes: Uint8Array): string {
  const encoding = BYTE_ORDER_MARKS.find(({ mark }) => mark.every((byte, at) => bytes[at] === byte))?.encoding
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes)
  } catch (error) {
    throw new Error(storeMessage('sivu1250', '文件读取错误'), { cause: error })
  }
}
