/*
 * Offers the buttons above the input: presets, questions about documents, a new chat and the
 * history. Which of them appear depends on the scene, the attached files and whether a service or
 * an agent answers. The summary and the mind map are ordinary questions with a prepared prompt,
 * sent through the session like typed ones.
 */
import { Button, Tooltip } from '@mantine/core'
import { Plus } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useText } from '../../common/texts'
import { IconButton } from '../../kit'
import { hasDocumentFailed } from '../../library'
import { PresetPicker } from '../presets/preset-picker'
import type { ConversationSession } from '../session'
import css from './chat-panel.module.css'
import { ChatHistory } from './history'

interface ChatToolsProps {
  session: ConversationSession
  hasHistory: boolean
}

/** Buttons with common questions about documents, and those for a new chat and earlier chats. */
export const ChatTools = observer(({ session, hasHistory }: ChatToolsProps) => {
  const t = useText()
  const { choice, contexts, file, fileScopeKind, scope } = session
  // Covers the time from sending a question to the end of its answer, during which the buttons
  // about documents are disabled.
  const isBusy = session.isSending || session.isStreaming
  const hasDocument = scope.scene === 'file_chat' && Boolean(file) && !hasDocumentFailed(file?.fileId)
  // Filters and maps in one step. A context without a file id or with a blank name yields an empty
  // array and disappears; the others yield their trimmed name.
  const attached = contexts.flatMap((context) => (context.fileId && context.name?.trim()) || [])
  const isWhole = fileScopeKind === 'full_document'

  // Attached files take precedence over the open one. With A and B attached, the prompt names
  // "A、B" and the scope remains that of the session. With none attached, it names the open file
  // and asks for the full document, whatever the switch says. The names also serve as the subject,
  // after which a new chat can be named.
  const ask = (getPrompt: (names: { fileName: string }) => string) => {
    const fileName = attached.join('、') || file?.name?.trim() || t('sivu34', '当前文档')
    session.sendMessage(getPrompt({ fileName }), {
      fileScopeOverride: attached.length ? undefined : 'full_document',
      subject: fileName,
    })
  }
  const hasPresets = choice.mode === 'service' // agents have their own
  if (!hasHistory && !attached.length && !hasPresets) return <div className={css.gap} />
  return (
    <div className={css.tools}>
      {hasPresets && <PresetPicker onChosen={session.focusInput} />}
      {hasDocument && (
        <Tooltip label={t('sivu2390', '整篇文档会随下一个问题一起发送')}>
          <Button
            size="xs"
            disabled={isBusy}
            aria-pressed={isWhole}
            onClick={() => {
              // Works as a switch: a second click returns to the attached files only.
              session.setFileScopeKind(isWhole ? 'attached_only' : 'full_document')
              session.focusInput()
            }}
          >
            {t('sivu1712', '问全文')}
          </Button>
        </Tooltip>
      )}
      {(hasDocument || attached.length > 0) && (
        <>
          <Button size="xs" disabled={isBusy} onClick={() => ask((names) => t('sivu152', SUMMARY, names))}>
            {t('sivu150', '摘要')}
          </Button>
          <Button size="xs" disabled={isBusy} onClick={() => ask((names) => t('sivu153', MIND_MAP, names))}>
            {t('sivu151', '思维导图')}
          </Button>
        </>
      )}
      <span className={css.grow} />
      {hasHistory && (
        <>
          <IconButton label={t('sivu23', '新建对话')} onClick={() => session.newChat()}>
            <Plus size={16} />
          </IconButton>
          <ChatHistory session={session} />
        </>
      )}
    </div>
  )
})

/**
 * `ask` supplies the value for `{{fileName}}`, so the placeholder must match the key used there.
 * The component above may use this constant although it is declared later, because it is read only
 * on a click.
 */
const SUMMARY =
  '请仅基于以下文档「{{fileName}}」生成一份详细、结构化的 Markdown 总结。要求：先用 2 到 3 句话给出整体概览；再按“主题与目标”“核心观点”“关键事实与证据”“结构脉络”“重要细节与例子”“风险、限制与争议”“结论与启发”分节展开；每节尽量写具体，不要只给泛泛结论；如果文档中有数字、案例、时间线或对比关系，优先纳入；如果某部分证据不足，请明确说明“文档未提供充分证据”。'
/**
 * Filled in like the summary. It asks for nested items at least three levels deep and for nothing
 * besides the outline.
 */
const MIND_MAP =
  '请仅基于以下文档「{{fileName}}」生成一份详细的 Markdown 思维导图。要求：使用分层项目符号输出；至少展开到 3 层结构；顶层先给出文档主题，再拆成“背景/目标、核心论点、关键证据、方法或过程、案例或数据、风险与限制、结论与建议”等分支；每个分支尽量补充具体细节，避免只有单个短词；如果文档存在时间顺序、因果关系、对比关系或并列结构，请在导图中体现；不要输出额外解释，只输出 Markdown 导图正文。'
