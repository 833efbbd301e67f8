// The state of dubbing mode: the paragraphs, their speakers, and which paragraphs are selected.
import { makeAutoObservable, observableRef } from 'mobx'
import type { SpeakerKey } from '../speakers'
import {
  buildDubbingParagraphs,
  createParagraph,
  getParagraphSpeakerKey,
  isSpoken,
  type TTSParagraph,
} from './paragraphs'

export class Dubbing {
  /** Replaced with every change, never changed in place. */
  paragraphs: readonly TTSParagraph[] = []
  /** The ids of the selected paragraphs. */
  selected: ReadonlySet<string> = new Set()
  /** The paragraph that takes the focus when it is mounted. */
  insertedId: string | undefined = undefined
  private chosenId: string | undefined = undefined
  /** The paragraphs of the last imported text. */
  #imported: readonly TTSParagraph[] = []

  readonly #speakers: { readonly keys: readonly SpeakerKey[] }

  constructor(speakers: { readonly keys: readonly SpeakerKey[] }) {
    this.#speakers = speakers
    makeAutoObservable(this, { paragraphs: observableRef, selected: observableRef }, { autoBind: true })
  }

  /** The id of the paragraph that the user edited or clicked last, or else of the first one. */
  get currentId(): string | undefined {
    return this.chosenId ?? this.paragraphs[0]?.id
  }

  /** Whether the paragraphs hold work that another import would not bring back. */
  get isEdited(): boolean {
    return this.paragraphs !== this.#imported && this.paragraphs.some(isSpoken)
  }

  /** Replaces the paragraphs by those of a text that is stored elsewhere, or is empty. */
  importText(text: string) {
    this.rebuild(text)
    this.#imported = this.paragraphs
  }

  /** Cuts the text into paragraphs, which keep the speakers of the earlier ones. */
  rebuild(text: string) {
    this.paragraphs = buildDubbingParagraphs(text, this.paragraphs, this.#speakers.keys)
    this.selected = new Set()
    this.insertedId = undefined
    this.chosenId = undefined
  }

  speakerOf(paragraph: TTSParagraph, position: number): SpeakerKey {
    return getParagraphSpeakerKey(paragraph, position, this.#speakers.keys)
  }

  /** The speakers who have at least one paragraph to read. */
  get spokenBy(): ReadonlySet<SpeakerKey> {
    return new Set(
      this.paragraphs.flatMap((paragraph, position) =>
        isSpoken(paragraph) ? this.speakerOf(paragraph, position) : [],
      ),
    )
  }

  makeCurrent(id: string) {
    this.chosenId = id
  }

  edit(id: string, text: string) {
    this.chosenId = id
    this.#change(new Set([id]), (paragraph) => ({ ...paragraph, text }))
  }

  insertParagraphBelow(id: string) {
    const place = this.paragraphs.findIndex((paragraph) => paragraph.id === id)
    if (place < 0) return
    const inserted = createParagraph()
    this.paragraphs = this.paragraphs.toSpliced(place + 1, 0, inserted)
    this.selected = new Set([inserted.id])
    this.insertedId = inserted.id
    this.chosenId = inserted.id
  }

  /** Assigns a speaker. Without `speakerKey` the paragraph is again assigned automatically, in turn. */
  assign(id: string, speakerKey?: SpeakerKey) {
    this.chosenId = id
    this.#change(new Set([id]), (paragraph) => ({ ...paragraph, speakerKey }))
  }

  assignSelected(speakerKey?: SpeakerKey) {
    this.chosenId = this.paragraphs.find(({ id }) => this.selected.has(id))?.id
    this.#change(this.selected, (paragraph) => ({ ...paragraph, speakerKey }))
  }

  /** Reassigns the paragraphs of a speaker who is being removed. */
  reassign(from: SpeakerKey, to: SpeakerKey) {
    this.paragraphs = this.paragraphs.map((paragraph) =>
      paragraph.speakerKey === from ? { ...paragraph, speakerKey: to } : paragraph,
    )
  }

  select(id: string, isSelected: boolean) {
    const others = [...this.selected].filter((other) => other !== id)
    this.selected = new Set(isSelected ? [...others, id] : others)
  }

  selectAll(isSelected: boolean) {
    this.selected = new Set(isSelected ? this.paragraphs.map(({ id }) => id) : [])
  }

  #change(ids: ReadonlySet<string>, change: (paragraph: TTSParagraph) => TTSParagraph) {
    this.paragraphs = this.paragraphs.map((paragraph) =>
      ids.has(paragraph.id) ? change(paragraph) : paragraph,
    )
  }
}
