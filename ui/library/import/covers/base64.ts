// Checks pictures that are base64 text. They come from documents and canvases, and a cover that cannot be shown is
// worse than none.

const PICTURE_TYPES = /^image\/(?:png|jpe?g|gif|webp|bmp|svg\+xml)$/i
/**
 * The data may be anything here, even line breaks, so that bad data is reported as such. An
 * address with further parameters before ";base64" doesn't match, and then fails as plain base64
 * because of its colon.
 */
const DATA_URL = /^data:([a-z\d][a-z\d/+-]*);base64,([\s\S]*)$/i

interface Base64Check {
  isValid: boolean
  error?: string
}

interface PictureCheck extends Base64Check {
  isDataUrl?: boolean
  mimeType?: string
  format?: string
}

/**
 * Takes any value and reports problems in the result instead of throwing. For "image/svg+xml" the
 * `format` is "svg".
 */
export function validateBase64(text: unknown): PictureCheck {
  if (typeof text !== 'string' || !text) return { isValid: false, error: '输入不是有效的字符串' }
  const [, mimeType, data = ''] = DATA_URL.exec(text) ?? []
  if (!mimeType) return { ...validatePureBase64(text), isDataUrl: false }
  if (!PICTURE_TYPES.test(mimeType))
    return { isValid: false, isDataUrl: true, mimeType, error: `不支持的MIME类型: ${mimeType}` }
  const { isValid, error } = validatePureBase64(data)
  if (!isValid) return { isValid, isDataUrl: true, mimeType, error: `base64数据无效: ${error}` }
  return { isValid, isDataUrl: true, mimeType, format: mimeType.replace(/^.*\//, '').replace('+xml', '') }
}

export function validatePureBase64(text: string): Base64Check {
  // Needed because the pattern below accepts an empty text.
  if (!text) return { isValid: false, error: 'base64字符串为空' }
  if (!/^[a-z\d+/]*={0,2}$/i.test(text)) return { isValid: false, error: '包含非base64字符' }
  // Stricter than `atob`, which also takes text without its padding, such as "QUI".
  if (text.length % 4) return { isValid: false, error: 'base64长度必须是4的倍数' }
  try {
    atob(text)
    return { isValid: true }
  } catch (error) {
    return { isValid: false, error: `base64解码失败: ${(error as Error).message}` }
  }
}
