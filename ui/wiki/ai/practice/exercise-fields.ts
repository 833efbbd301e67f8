import { PRACTICE_DIFFICULTIES, PRACTICE_TYPES } from '../../record'
import { oneOf, text } from '../asking'

/** What a model writes for each exercise. */
export const exerciseFields = {
  practiceType: oneOf(PRACTICE_TYPES),
  difficulty: oneOf(PRACTICE_DIFFICULTIES),
  prompt: text,
  answer: text,
  explanation: text,
  rubric: text,
}
