export { probeAudioDuration } from '../../library'
export { convertToWav } from './convert'
export { mergeAudioSegments } from './merge'
export { probeAudioSampleRate } from './probe'
