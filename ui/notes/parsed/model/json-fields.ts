// Reads the values of a content list. The user sees the errors, so each names the exact place of the faulty value.
import { isRecord } from '../../../../base/values'
import type { BBox } from './parse-item'

/**
 * Each nested reader carries its full path, such as `content-list[1]`, and a failing field appends
 * its own name. A field is checked only when it is read.
 */
export class JsonFields {
  readonly #values: Record<string, unknown>

  constructor(
    value: unknown,
    readonly path: string,
  ) {
    // The constructor does the check, so a reader that exists always wraps a record.
    if (!isRecord(value) || Array.isArray(value)) throw new Error(`${path} 不是合法对象`)
    this.#values = value
  }

  /**
   * A missing field is an error too: undefined fails in the constructor, under the longer path.
   */
  object(name: string) {
    return new JsonFields(this.#values[name], `${this.path}.${name}`)
  }

  string(name: string) {
    return this.#require(name, isString, '不是字符串')
  }

  number(name: string) {
    return this.#require(name, isNumber, '不是数字')
  }

  bbox(name: string) {
    return this.#require(name, isBBox, '不是合法 bbox')
  }

  strings(name: string) {
    return this.#require(name, isStringArray, '不是字符串数组')
  }

  /**
   * Only a missing or null value gives undefined. A present one of the wrong type still throws,
   * like a `text_level` of '1'.
   */
  optionalString(name: string) {
    return this.#has(name) ? this.string(name) : undefined
  }

  optionalNumber(name: string) {
    return this.#has(name) ? this.number(name) : undefined
  }

  /**
   * Missing lists become empty ones, so callers can iterate without a check.
   */
  optionalStrings(name: string) {
    return this.#has(name) ? this.strings(name) : []
  }

  isArray(name: string) {
    return Array.isArray(this.#values[name])
  }

  /** Checks and reads one element after the other, so that the first fault is the one reported. */
  mapObjects<T>(name: string, read: (element: JsonFields) => T): T[] {
    // `Array.isArray` alone would infer `any[]`; the type argument keeps the elements unknown
    // until they are checked.
    const elements = this.#require<unknown[]>(name, Array.isArray, '不是数组')
    return elements.map((element, index) => read(new JsonFields(element, `${this.path}.${name}[${index}]`)))
  }

  /**
   * The error is returned, so the caller has to throw it.
   */
  unsupportedType(): Error {
    return new Error(`${this.path}.type 不支持: ${this.#values.type}`)
  }

  /**
   * Empty strings, 0 and false count as present.
   */
  #has(name: string) {
    return this.#values[name] !== undefined && this.#values[name] !== null
  }

  #require<T>(name: string, isValid: (value: unknown) => value is T, complaint: string): T {
    const value = this.#values[name]
    if (!isValid(value)) throw new Error(`${this.path}.${name} ${complaint}`)
    return value
  }
}

export function requireList(value: unknown, path: string): unknown[] {
  if (!Array.isArray(value)) throw new Error(`${path} 不是数组格式`)
  return value
}

const isString = (value: unknown): value is string => typeof value === 'string'
/**
 * `Number.isFinite` converts nothing, so numeric strings fail like NaN and Infinity.
 */
const isNumber = (value: unknown): value is number => Number.isFinite(value)
const isBBox = (value: unknown): value is BBox =>
  Array.isArray(value) && value.length === 4 && value.every(isNumber)
const isStringArray = (value: unknown): value is string[] => Array.isArray(value) && value.every(isString)
