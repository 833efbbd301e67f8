import { observable, runInAction } from 'mobx'
import { DelayedSave } from '../../common/delayed-save'
import type { PracticeItem } from '../record'
import type { WikiList } from './wiki-list'

/** What the learner types into answer fields, from the first key until it is part of the wiki. */
export class DraftAnswers {
  /** By question. It stays when it is stored or graded, so that nothing moves in a field that is being used. */
  readonly #typed = observable.map<string, string>()
  /** By wiki: questions whose text is not part of the record yet. */
  readonly #unsaved = new Map<string, Set<string>>()
  readonly #saving = new DelayedSave(() => this.flush().catch(() => {}))

  constructor(private readonly wikis: WikiList) {}

  /** What the field of the question shows. */
  textOf = ({ practiceId, draftAnswer, submittedAnswer = '' }: PracticeItem): string =>
    this.#typed.get(practiceId) ?? draftAnswer ?? submittedAnswer

  type(wikiId: string, practiceId: string, text: string) {
    runInAction(() => this.#typed.set(practiceId, text))
    const unsaved = this.#unsaved.get(wikiId) ?? new Set()
    this.#unsaved.set(wikiId, unsaved.add(practiceId))
    this.#saving.schedule()
  }

  /** Resolves when the host has stored all of it. */
  async flush() {
    this.#saving.cancel()
    const changes = [...this.#unsaved].map(([wikiId, practiceIds]) => {
      const texts = new Map([...practiceIds].map((practiceId) => [practiceId, this.#typed.get(practiceId)]))
      return this.wikis.change(wikiId, (wiki) => ({
        ...wiki,
        practiceItems: wiki.practiceItems.map((item) =>
          texts.has(item.practiceId) ? { ...item, draftAnswer: texts.get(item.practiceId) } : item,
        ),
      }))
    })
    this.#unsaved.clear()
    await Promise.all(changes)
  }

  /** The records have been loaded anew, and may hold what was typed on another computer. */
  reload() {
    const unsaved = new Set([...this.#unsaved.values()].flatMap((practiceIds) => [...practiceIds]))
    runInAction(() => {
      for (const practiceId of [...this.#typed.keys()])
        if (!unsaved.has(practiceId)) this.#typed.delete(practiceId)
    })
  }
}
