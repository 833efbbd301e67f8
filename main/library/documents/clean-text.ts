const INLINE_IMAGE = /data:image\/[a-z0-9.+-]+;base64,[a-z0-9+/=]+/gi
const LONG_BASE64 = /[a-z0-9+/=]{100,}/gi

/** Takes out what only looks like text: a model would pay for it and learn nothing. */
export const cleanDocumentText = (text: string): string =>
  text.replace(INLINE_IMAGE, '[IMAGE]').replace(LONG_BASE64, '[BINARY_DATA]')
