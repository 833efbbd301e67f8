import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'

/** The notice stays until it is closed: without it, another workspace's documents look like a loss of one's own. */
export async function reportStartFallback(host: Sivu) {
  const fallback = await host.workspace.takeStartFallback()
  if (!fallback) return
  const { missing, opened } = fallback
  toast({
    variant: 'destructive',
    duration: Number.POSITIVE_INFINITY,
    title: storeMessage('sivu2500', '找不到工作空间的文件夹'),
    description: storeMessage(
      'sivu3060',
      '“{{path}}”不存在，已改为打开“{{opened}}”。文件夹恢复后，重新启动 Sivu 即可再次选择“{{missing}}”。',
      { path: missing.path, missing: missing.name, opened: opened.name },
    ),
  })
}
