import { toWrittenText } from './written-text'

/**
 * Brings texts into the form in which a search compares them. Names of files from a Mac hold marks such as the dots of
 * "ガ" as characters of their own, Japanese and Chinese users type digits and letters in full width or not, and passages
 * of a PDF that were stored by earlier versions can hold radicals in place of Chinese characters.
 */
export const toSearchText = (text: string) => toWrittenText(text).normalize('NFKC').toLowerCase()
