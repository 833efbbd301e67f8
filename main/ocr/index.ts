// The text in pictures, read by an outside program.
import type { RequestGroup } from '../host'
import { recognizeImageText } from './recognize'

export { recognizeImage } from './recognize'

export const ocrRequests: RequestGroup = () => ({ 'app.ocr': recognizeImageText })
