/*
 * Answers dialogs from a file instead of showing them. Each method gives #take a function that
 * checks the next answer and converts it, with null standing for a cancelled dialog. All three
 * kinds of dialog share one counter, so the answers must be listed in the order in which the
 * dialogs open.
 */
import { readFileSync } from 'node:fs'
import type { Dialogs, FileDialog, MessageDialog } from '../types'

/** Takes its answers in order from a list in a JSON file, which a test may extend while the application runs. */
export class ScriptedDialogs implements Dialogs {
  readonly #file: string
  #taken = 0

  constructor(file: string) {
    this.#file = file
  }

  async open({ title }: FileDialog): Promise<string[]> {
    return this.#take(title, (answer) => {
      if (answer === null) return { value: [] }
      if (typeof answer === 'string') return { value: [answer] }
      return Array.isArray(answer) && answer.every((path) => typeof path === 'string') && { value: answer }
    })
  }

  async save({ title }: FileDialog): Promise<string | undefined> {
    return this.#take(title, (answer) => {
      if (answer === null) return { value: undefined }
      return typeof answer === 'string' && { value: answer }
    })
  }

  async message({ title, buttons = ['OK'] }: MessageDialog): Promise<number | undefined> {
    return this.#take(title, (answer) => {
      if (answer === null) return { value: undefined }
      // The answer is an index into the buttons: with two of them 0 and 1 pass, while 2 is
      // refused.
      return typeof answer === 'number' && answer in buttons && { value: answer }
    })
  }

  /**
   * The value comes wrapped in an object, so that undefined and 0 count as results and only false
   * as a refusal.
   */
  #take<T>(title: string | undefined, read: (answer: unknown) => { value: T } | false): T {
    const answers: unknown[] = JSON.parse(readFileSync(this.#file, 'utf8'))
    if (this.#taken >= answers.length) {
      throw new Error(`The dialog "${title}" finds no answer left in ${this.#file}`)
    }
    // The counter moves before the check, so a refused answer is used up too.
    const answer = answers[this.#taken++]
    const result = read(answer)
    if (!result) throw new Error(`The dialog "${title}" can't be answered with ${JSON.stringify(answer)}`)
    return result.value
  }
}
