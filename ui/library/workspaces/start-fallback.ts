import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'

/**
 * Shows a notice when another workspace had to be opened at the start. It stays until it is closed, because otherwise
 * the other documents look like a loss of data.
 */
export async function reportStartFallback(host: Sivu) {
  await reportListRepair(host)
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

async function reportListRepair(host: Sivu) {
  const repair = await host.workspace.takeListRepair()
  if (!repair) return
  const { copy: path, hasLastGood } = repair
  toast({
    variant: 'destructive',
    duration: Number.POSITIVE_INFINITY,
    title: storeMessage('sivu5300', '工作空间列表已损坏'),
    description: hasLastGood
      ? storeMessage('sivu5301', '已改用最近一次完好的列表。损坏的文件保存在：{{path}}', { path })
      : storeMessage(
          'sivu5302',
          '没有更早的列表可用。你的资料仍在磁盘上：请用“创建工作空间”重新添加，选择原来的位置和名称。损坏的文件保存在：{{path}}',
          { path },
        ),
  })
}
