import { randomUUID } from 'node:crypto'

/** Returns a random id of 36 characters for tasks, files and records. */
export const createUuid = (): string => randomUUID()
