/**
 * Brings texts into the form in which a search compares them. Names of files from a Mac hold marks such as the dots of
 * "ガ" as characters of their own, and Japanese and Chinese users type digits and letters in full width or not.
 */
export const toSearchText = (text: string) => text.normalize('NFKC').toLowerCase()
