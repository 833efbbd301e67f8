/*
 * Holds the English texts, whose keys define TextKey and so what the other tables must contain.
 */
import { metadata } from './table'

/**
 * Left without the LocaleTable type, which is derived from this object and would refer to itself.
 */
export const enLocale = {
  $metadata: metadata('en', 'English'),
  sivu17: 'Cancel',
  sivu131: 'No documents',
  sivu187: 'Home',
}
