// What every chat needs while its answer is being written, whoever writes it.
export { AnswerPushes } from './answer-pushes'
export { readAnswer } from './answer-stream'
export { RunningRequests } from './running-requests'
export { chatCompletionText, geminiText } from './wire-forms'
