import { observable, runInAction } from 'mobx'
import { DelayedSave } from '../../common/delayed-save'
import type { PracticeItem } from '../record'
import type { WikiList } from './wiki-list'

/** Keeps the text in answer fields from the first key press until it is stored in the wiki. */
export class DraftAnswers {
  /**
   * The typed text of each question. It is kept after it was stored or graded, so that a field in use doesn't change.
   */
  readonly #typed = observable.map<string, string>()
  /** The questions of each wiki whose text is not stored in the record yet. */
  readonly #unsaved = new Map<string, Set<string>>()
  readonly #saving = new DelayedSave(() => this.flush().catch(() => {}))

  constructor(private readonly wikis: WikiList) {}

  /** Returns the text to show in the question's field. */
  textOf = ({ practiceId, draftAnswer, submittedAnswer = '' }: PracticeItem): string =>
    this.#typed.get(practiceId) ?? draftAnswer ?? submittedAnswer

  type(wikiId: string, practiceId: string, text: string) {
    runInAction(() => this.#typed.set(practiceId, text))
    const unsaved = this.#unsaved.get(wikiId) ?? new Set()
    this.#unsaved.set(wikiId, unsaved.add(practiceId))
    this.#saving.schedule()
  }

  /** Resolves when the host has stored all typed answers. */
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

  /** Drops stored texts after the records were loaded again, since another computer may have changed them. */
  reload() {
    const unsaved = new Set([...this.#unsaved.values()].flatMap((practiceIds) => [...practiceIds]))
    runInAction(() => {
      for (const practiceId of [...this.#typed.keys()])
        if (!unsaved.has(practiceId)) this.#typed.delete(practiceId)
    })
  }
}
