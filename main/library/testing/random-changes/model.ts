// What must be stored after all operations.

/** Values by "<id>/<field>". The field "place" of a document that was deleted for good is undefined. */
export type Fields = Record<string, string | undefined>

interface Field {
  /** The value that was acknowledged last, and those of later operations that were not. Each of them may be stored. */
  values: { step: number; value: string | undefined }[]
  /** The run of a computer that has changed the field last. Until that is acknowledged, only its window shows it. */
  run: string
}

export class Model {
  /** How many documents and folders may have been created without an acknowledgement, and so with unknown ids. */
  uncertainCreations = 0
  readonly #fields = new Map<string, Field>()
  readonly #erased = new Set<string>()
  /** Documents of a folder that has been in the trash may be at the top level since then. */
  readonly #trashedFolders = new Set<string>()

  /** A sync deletes nothing: what was deleted for good on one computer returns from the server, in an older version. */
  constructor(private readonly isSynced: boolean) {}

  begin(step: number, run: string, changes: Fields) {
    for (const [key, value] of Object.entries(changes)) {
      if (value === 'trash') this.#trashedFolders.add(idOf(key))
      const { values } = this.#fields.get(key) ?? { values: [{ step: 0, value: undefined }] }
      this.#fields.set(key, { run, values: [...values, { step, value }] })
    }
  }

  /** Drops the values that this operation has replaced. */
  acknowledge(step: number) {
    for (const field of this.#fields.values())
      if (field.values.some((one) => one.step === step))
        field.values = field.values.filter((one) => one.step >= step)
  }

  cancel(step: number) {
    for (const field of this.#fields.values()) field.values = field.values.filter((one) => one.step !== step)
  }

  /** Returns the records at a place, except those of which only another run of a computer knows the newest version. */
  idsAt(place: string, run: string): string[] {
    const unknown = new Set<string>()
    for (const [key, field] of this.#fields)
      if (field.values.length > 1 && field.run !== run) unknown.add(idOf(key))
    const keys = [...this.#fields.keys()].filter((key) => isPlace(key) && this.latest(key) === place)
    return keys.map(idOf).filter((id) => !unknown.has(id))
  }

  isDocument = (id: string) => this.#fields.has(`${id}/folder`)

  latest = (key: string) => this.#fields.get(key)?.values.at(-1)?.value

  /** Returns the newest version of a record, as far as the lists of the window show it. */
  shownFieldsOf(id: string): Fields {
    const keys = [...this.#fields.keys()].filter((key) => idOf(key) === id && this.latest(key) !== 'marked')
    return Object.fromEntries(keys.map((key) => [key, this.latest(key)]))
  }

  /** Compares what is stored with the model. Returns the differences, and takes over what is stored. */
  settle(stored: Fields): string[] {
    const ids = new Set(Object.keys(stored).map(idOf))
    const known = new Set([...this.#fields.keys()].map(idOf))
    const wrong = [...this.#fields].flatMap(([key, { values }]) => {
      const isExpected = values.some(({ value }) => value === stored[key])
      const isGone = !ids.has(idOf(key)) && !isPlace(key) && this.#fields.has(`${idOf(key)}/place`)
      const hasLostFolder = stored[key] === '' && this.#trashedFolders.has(values[0]?.value ?? '')
      if (isExpected || isGone || hasLostFolder || this.#mayReturn(idOf(key))) return []
      return `${key} is ${stored[key]}, not ${values.map(({ value }) => value).join(' or ')}`
    })
    for (const key of Object.keys(stored))
      if (known.has(idOf(key)) && !this.#fields.has(key) && !this.#mayReturn(idOf(key)))
        wrong.push(`${key} is new`)
    const created = [...ids].filter((id) => !known.has(id) && !this.#erased.has(id))
    if (created.length > this.uncertainCreations) wrong.push(`${created} were never created`)
    if (!this.isSynced)
      wrong.push(...[...this.#erased].filter((id) => ids.has(id)).map((id) => `${id} returned`))

    // No operation deletes notes and chats. One that is missing was never stored, and may still be created.
    for (const id of known) if (!ids.has(id) && this.#fields.has(`${id}/place`)) this.#erased.add(id)
    this.uncertainCreations = 0
    this.#fields.clear()
    for (const [key, value] of Object.entries(stored))
      this.#fields.set(key, { run: '', values: [{ step: 0, value }] })
    return wrong
  }

  #mayReturn(id: string) {
    const places = this.#fields.get(`${id}/place`)?.values ?? []
    return this.isSynced && places.some(({ value }) => value === undefined)
  }
}

const idOf = (key: string) => key.slice(0, key.indexOf('/'))
const isPlace = (key: string) => key.endsWith('/place')
