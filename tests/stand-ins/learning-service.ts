// An AI service that answers the questions of the learning wiki by the schema that comes with them.
//
//   const service = await startLearningService()
//   service.change = (question, context) => (context.includes('第 3 章') ? { status: 429 } : undefined)
import { type AgentRequest, type Step, startAgentService, textOf } from './agent-service'
import { answerLearningQuestion, type LearningQuestion, learningQuestionOf } from './learning-model'

export interface AskedQuestion {
  question: LearningQuestion
  /** All that the model was sent with it. */
  context: string
}

export type LearningService = Awaited<ReturnType<typeof startLearningService>>

export async function startLearningService() {
  const asked: AskedQuestion[] = []
  const controls = {
    /** Returns undefined for the usual answer. */
    change: (_question: LearningQuestion, _context: string): Step | Promise<Step | undefined> | undefined =>
      undefined,
  }
  const service = await startAgentService(async ({ tools, messages }) => {
    const schema = tools?.find(({ name }) => name === 'StructuredOutput')?.input_schema
    const question = learningQuestionOf(schema)
    if (!question) return undefined
    const context = messages.map(({ content }) => textOf(content)).join('\n')
    asked.push({ question, context })
    return (await controls.change(question, context)) ?? resultStep(answerLearningQuestion(question, context))
  })
  return Object.assign(controls, {
    asked,
    url: service.url,
    /** For the questions of other features. */
    play: service.play,
    requests: service.requests as AgentRequest[],
    stop: service.stop,
  })
}

const resultStep = (result: object): Step => ({ tools: [['StructuredOutput', result]] })
