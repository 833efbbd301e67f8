// Reading and pushing streamed answers, for chats with services, plugins and the agent.
export { AnswerPushes } from './answer-pushes'
export { readAnswer } from './answer-stream'
export { RunningRequests } from './running-requests'
export { chatCompletionText, geminiText } from './wire-forms'
