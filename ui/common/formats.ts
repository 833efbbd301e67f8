// Formats times, sizes and the answers of models for people.
import dayjs from 'dayjs'
import type { Time } from './types'

/** Milliseconds since the epoch, whatever form the stored record has; 0 when it has none. */
export function toTime(time: Time | null | undefined): number {
  const milliseconds = time == null ? 0 : new Date(time).getTime()
  return Number.isNaN(milliseconds) ? 0 : milliseconds
}

export const formatTimestamp = (time: Time, dateOnly = false) =>
  formatTime(time, dateOnly ? 'YYYY-MM-DD' : 'YYYY-MM-DD HH:mm:ss')

/** Date and time to the minute, for lists of chats, notes and pages. */
export const getHistoryTime = (time: Time, format = 'YYYY-MM-DD HH:mm') => formatTime(time, format)

/** Returns an empty text for a stored text that is no time. */
function formatTime(time: Time, format: string): string {
  const date = dayjs(time)
  return date.isValid() ? date.format(format) : ''
}

/** 01:02:05, or 02:05 below an hour. Seconds are rounded up. */
export function secondsToHMS(duration: number): string {
  const whole = Math.ceil(duration)
  const hours = Math.floor(whole / 3600)
  const minutes = Math.floor((whole % 3600) / 60)
  const seconds = whole % 60
  return (hours > 0 ? [hours, minutes, seconds] : [minutes, seconds])
    .map((part) => String(part).padStart(2, '0'))
    .join(':')
}

export const bytesToMegabytes = (bytes: number) => (bytes / 1024 / 1024).toFixed(2)

const UNITS = ['B', 'KB', 'MB', 'GB', 'TB']

/** "1.5 KB": at most two decimals. */
export function formatFileSize(bytes?: number): string {
  if (!bytes || bytes < 1) return '0 B'
  const unit = Math.min(Math.floor(Math.log(bytes) / Math.log(1024)), UNITS.length - 1)
  return `${Number((bytes / 1024 ** unit).toFixed(2))} ${UNITS[unit]}`
}

/** The text of an AI answer without the Markdown fences that services put around it. */
export function removeCodeBlock(text: string): string {
  return text
    .replace(/^# /, '')
    .replace(/^```markdown\s*\n/i, '')
    .replace(/^```\s*\n/, '')
    .replace(/\n\s*```\s*$/, '')
    .replace(/```(?:markdown)?\s*\n([\s\S]*?)\n\s*```/gi, '$1')
}
