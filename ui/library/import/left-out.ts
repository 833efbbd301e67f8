import { shorten } from '../../../base/cut-text'
import type { Notifications } from '../../../bridge/pushes'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'

const MAX_NAMES_CHARS = 200

/** The notice stays until it is closed: nothing else shows which files are missing. */
export function reportLeftOut({ archive, names }: Notifications['archive-left-out']) {
  toast({
    title: storeMessage('sivu5156', '「{{archive}}」中未导入的内容：', { archive }),
    description: shorten(names.join(', '), MAX_NAMES_CHARS),
    duration: Number.POSITIVE_INFINITY,
  })
}
