import { shorten } from '../../base/cut-text'
import { storeMessage } from '../common/texts'
import type { DamagedFile, DamagedRecords } from '../common/types'
import { toast } from '../kit'

const MAX_NAMES_CHARS = 120

/** The notice stays until it is closed: the host reports each damaged file only once. */
export function reportDamagedFile({ path, copy }: DamagedFile) {
  toast({
    variant: 'destructive',
    duration: Number.POSITIVE_INFINITY,
    title: storeMessage('sivu4520', '文件已损坏：{{name}}', { name: path.replace(/^.*[\\/]/, '') }),
    description: storeMessage('sivu4521', '已保留一份副本：{{path}}', { path: copy }),
  })
}

/** The notice stays until it is closed: the host reports the same records only once. */
export function reportDamagedRecords({ copy, count, names }: DamagedRecords) {
  const where = storeMessage('sivu2503', '已修复或略过。原始内容保存在：{{path}}', { path: copy })
  toast({
    variant: 'destructive',
    duration: Number.POSITIVE_INFINITY,
    title: storeMessage('sivu2502', '损坏的记录：{{count}} 条', { count }),
    description: names.length ? `${shorten(names.join(', '), MAX_NAMES_CHARS)} — ${where}` : where,
  })
}
