export { getWhisperModelPath } from './model-folder'
