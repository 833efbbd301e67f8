/** Joins class names, and leaves out false and missing ones. */
export { clsx as cn } from 'clsx'
