// Lets an AI service pick the terms of a document for its glossary.
import { restoreError } from '../../../base/errors/coded-error'
import { extractJSONFromText } from '../../../base/extract-json'
import { isRecord } from '../../../base/values'
import type { RetrievalFile } from '../../../bridge/ai'
import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'
import { errorTextOf } from '../../plugins'
import type { PanelDocument } from '../params'
import { type GlossaryEntry, mergeGlossaryText, normalizeGlossaryEntries } from './entries'
import type { GlossaryDraft } from './glossary-draft'

/**
 * Passed to the host as `maxChars`; the excerpt isn't shortened again before it goes into the
 * prompt.
 */
const GLOSSARY_EXTRACTION_MAX_CHARS = 16_000
const TEMPERATURE = 0.1
const SYSTEM_PROMPT = 'You extract translation glossaries from document content. Return valid JSON only.'

type Host = Pick<Sivu, 'agent' | 'plugin'>

export interface ExtractionChoice {
  serviceId: string
  modelId: string
  targetLang: string
  sourceLang: string
}

/** Adds the terms to the draft. Every outcome is shown in a notice, so the function never rejects. */
export async function extractPdfGlossary(
  host: Host,
  { fileId, name, path, workspaceId = '', classify }: PanelDocument,
  choice: ExtractionChoice,
  draft: GlossaryDraft,
) {
  // Returns before the flag is set, so there is nothing to undo. The text is read by `path`, and
  // `fileId` becomes part of the signal ID.
  if (!fileId || !path)
    return void toast.error(storeMessage('sivu1582', '当前文件信息不完整，暂时无法提取术语'))
  // Set before the first `await`: if the panel closes during the extraction, `useGlossary` sees
  // the flag and keeps this draft for reopening. The `finally` must clear it on success and
  // failure alike, or that draft would stay in the map.
  draft.setExtracting(true)
  try {
    const excerpt = await readExcerpt(host, { fileId, name, path, workspaceId, classify })
    const entries = await askForTerms(host, fileId, choice, excerpt)
    // The stored text has to be there before the merge. An edit wins over the stored glossary, so
    // merging into a draft that isn't loaded would hide the stored terms and then save over them.
    // `draft.text` is read only now, which also keeps what the user typed during the request.
    await draft.load()
    draft.edit({ glossaryDraft: mergeGlossaryText(draft.text, entries) })
    draft.flush()
    toast.success(
      storeMessage('sivu1586', '术语已提取并填入面板'),
      storeMessage('sivu1587', '你可以继续手动修改，再开始翻译。'),
    )
  } catch (error) {
    toast.error(storeMessage('sivu1584', '术语提取失败'), error)
  } finally {
    draft.setExtracting(false)
  }
}

async function readExcerpt(host: Host, file: RetrievalFile): Promise<string> {
  const reply = await host.plugin.getDocumentContext(file, { maxChars: GLOSSARY_EXTRACTION_MAX_CHARS })
  if (reply.success && reply.data?.text) return reply.data.text
  // A failed reply gives its own reason. A successful reply without text has none and gets the
  // general message below.
  const reason = reply.success ? '' : errorTextOf(reply.error)
  throw new Error(reason || storeMessage('sivu1249', '无法读取选中的文件内容'))
}

async function askForTerms(
  host: Host,
  fileId: string,
  choice: ExtractionChoice,
  excerpt: string,
): Promise<GlossaryEntry[]> {
  // The time in `signalId` tells repeated extractions for one document apart.
  const reply = await host.agent.streamChat({
    mode: 'service',
    scene: 'translation',
    serviceId: choice.serviceId,
    modelId: choice.modelId,
    signalId: `pdf-glossary-${fileId}-${Date.now()}`,
    contextAlreadyInjected: true,
    temperature: TEMPERATURE,
    system: SYSTEM_PROMPT,
    messages: [{ role: 'user', content: buildPrompt(choice, excerpt) }],
  })
  if (!reply.success) throw restoreError(reply.error, 'chatFailed')
  const value = extractJSONFromText(reply.data?.text ?? '')
  // Accepts a bare array or an object that holds it in `data`: `{"data": [{"source": "a",
  // "target": "b"}]}` gives one entry. Other values count as an empty list; without the array
  // check, `normalizeGlossaryEntries` would split a string into glossary lines.
  const list = isRecord(value) ? value.data : value
  const entries = normalizeGlossaryEntries(Array.isArray(list) ? list : [])
  // The prompt allows an empty array, so this can follow a valid answer. Throwing leaves the draft
  // unchanged and shows the message as the reason.
  if (entries.length) return entries
  throw new Error(storeMessage('sivu1585', '没有提取到明显的专业术语，请尝试切换模型或手动补充'))
}

/**
 * The field names in the required shape must stay among those that `normalizeGlossaryEntries`
 * reads, or the terms are dropped.
 */
const buildPrompt = ({ targetLang, sourceLang }: ExtractionChoice, excerpt: string) =>
  [
    `You are building a glossary for PDF translation into ${targetLang}.`,
    sourceLang === 'auto'
      ? 'Detect the source language from the document content.'
      : `The source language is ${sourceLang}.`,
    'Read the document excerpt and extract domain-specific terminology, abbreviations, named methods, framework terms and fixed translations that should stay consistent in the final translation.',
    'Return JSON only.',
    'Required shape: [{"source": "...", "target": "...", "note": "..."}]',
    'Rules:',
    '1. Return 8 to 20 high-value entries only.',
    '2. `source` is the term as written in the document.',
    '3. The translated term goes in `target`.',
    '4. `note` is optional and short.',
    '5. Do not include generic everyday words.',
    '6. Return an empty array when no meaningful terms are found.',
    'Document excerpt:',
    excerpt,
  ].join('\n\n')
