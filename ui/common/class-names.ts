/** Joins class names; what is false or missing drops out. */
export { clsx as cn } from 'clsx'
