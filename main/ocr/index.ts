// Recognises the text in pictures. An outside program does the work.
import type { RequestGroup } from '../host'
import { recognizeImageText } from './recognize'

export { recognizeImage } from './recognize'

export const ocrRequests: RequestGroup = () => ({ 'app.ocr': recognizeImageText })
