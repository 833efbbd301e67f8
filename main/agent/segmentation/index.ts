export { segmentTranscript } from './segment-transcript'
