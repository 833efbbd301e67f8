// The prompts of the three passes. All of them contain the same list of units.
import { MAX_CHARS_PER_BATCH, MAX_UNITS_PER_BATCH, type SegmentBatch } from './batches'
import type { TranscriptUnit } from './units'

/**
 * Each builder fills one of these without reading any state, and `runAgentTextTask` takes it whole
 * as its `prompt`. Every request starts a new conversation, so a prompt has to carry everything
 * that its pass needs: the meaning of the keys, the rules and the units themselves. Nothing that
 * the model read while planning is known to it when it refines a batch, and the structured pass
 * knows the streamed lines only because `draftText` repeats them. An empty draft leaves out its
 * heading too, so that the model isn't pointed to a text that doesn't follow.
 */
export interface SegmentationPrompt {
  /**
   * The role of the model and the general form of its answer. The sentences are joined with spaces
   * into one paragraph, so each entry has to end with its own full stop. This part is the same for
   * every batch and every limit. Whatever varies between calls, such as `maxCharsPerLine`, the
   * draft and the units, goes into `user`, and a new rule that depends on a parameter fits there
   * as well.
   */
  system: string
  /**
   * One instruction per line, with the units at the very end. The output format named here is a
   * contract with the parsers in `batches.ts` and `groups.ts`, so change both together.
   * `parseWindowPlan` accepts a line only when it holds nothing but the range: "[0-58] intro" is
   * skipped, the next range "[59-121]" then doesn't start at the first unit, and the whole plan is
   * dropped. `parseSubtitleLines` needs text after the range instead. The field names of the
   * structured pass must also match `SUBTITLE_GROUPS_FORMAT`.
   */
  user: string
}

/**
 * Explains the keys that `inputOf` writes, so a key renamed there has to be renamed here. `i` is
 * the number of the unit in the whole transcript, not its place in the batch: a second batch may
 * run from 80 to 120. The parsers look units up by that number. If a model counts from 0 all the
 * same and answers with 0 to 40, `toAbsolute` sees that the numbers fit into the batch's 41 units
 * and adds 80, which gives 80 to 120 again.
 */
const INPUT_FORMAT = [
  'Input is a JSON array of consecutive transcript units.',
  'Each unit has:',
  '- `i`: absolute unit index',
  '- `s`: start timestamp',
  '- `e`: end timestamp',
  '- `t`: raw text',
]

/** Asks where a long transcript can be cut into batches. */
export const buildWindowPlanPrompt = (units: readonly TranscriptUnit[]): SegmentationPrompt => ({
  system: [
    'You plan segmentation request windows for a long subtitle transcript.',
    'Output plain text only.',
    'First understand the full transcript flow, then decide stable contiguous slice ranges for later detailed subtitle segmentation.',
    'If the media-subtitle-segmentation skill is available, follow it strictly.',
    'If the runtime supports subagents, prefer delegating the full-read and boundary-planning phase to the media transcript specialist before returning the final slice plan.',
    'Do not output explanations, Markdown fences, or JSON.',
  ].join(' '),
  user: [
    ...INPUT_FORMAT,
    '',
    'Task:',
    '1. Read the full unit list before deciding slice boundaries.',
    '2. Split the full transcript into contiguous processing slices for a later subtitle segmentation pass.',
    '3. Each slice should keep enough local context for natural subtitle sentence breaking.',
    '4. Prioritize semantic continuity first: keep one instruction step, clause chain, or product/model phrase in the same slice when possible.',
    '5. Prefer slice boundaries at sentence endings or strong semantic completion points.',
    '6. Use clearly longer pauses only as supporting evidence, not the primary split reason when the phrase is semantically tight.',
    '7. Avoid cutting in the middle of a clause when there is a nearby punctuation boundary.',
    '',
    'Output format:',
    '[0-58]',
    '[59-121]',
    '',
    'Rules:',
    '- Output one slice range per line.',
    '- Each line must be exactly `[startIndex-endIndex]` using the exact `i` values from input.',
    '- Cover every unit exactly once, in order, with no gaps and no overlaps.',
    `- Keep each slice at or below about ${MAX_UNITS_PER_BATCH} units when possible.`,
    `- Keep each slice at or below about ${MAX_CHARS_PER_BATCH} non-space characters when possible.`,
    '- When a natural sentence or long clause would be broken awkwardly, prefer a slightly smaller earlier split over a larger later split.',
    '- Do not split fixed semantic units such as product names, command phrases, or short action chains across slices unless necessary.',
    '- A clearly longer pause between units is only a secondary cue when semantic evidence is weak or tied.',
    '- Do not output subtitle text yet. Only output slice ranges.',
    '',
    ...inputOf(units),
  ].join('\n'),
})

/** Asks for the lines as plain text, which the user can read while it is streamed. */
export const buildRefinePrompt = (batch: SegmentBatch, maxCharsPerLine: number): SegmentationPrompt => ({
  system: [
    'You refine raw ASR subtitle units into readable subtitle sentences.',
    'Output plain text only.',
    'Keep the original language and preserve meaning.',
    'You may fix obvious ASR mistakes, spacing, punctuation, duplicated filler, and obvious split English terms when highly confident.',
    'Do not invent new facts or reorder content.',
    'The frontend shows your raw output while streaming, so never add commentary or Markdown fences.',
    'If the media-subtitle-segmentation skill is available, follow it strictly.',
  ].join(' '),
  user: [
    ...INPUT_FORMAT,
    'Task:',
    '1. Merge consecutive units into semantically natural subtitle sentences.',
    '2. Prefer clean, spoken-language sentence boundaries suitable for on-screen subtitles.',
    '3. Prioritize semantic completeness first, punctuation second, and timing gaps only as a secondary tie-breaker.',
    '4. Keep verb-object phrases, short instruction chains, noun phrases, and product/model names intact whenever possible.',
    '5. Avoid isolated lead-ins or dangling tails that are not understandable by themselves.',
    '6. If two neighboring units together form one natural instruction or one complete meaning, merge them even if there is a small pause between them.',
    '7. When obvious ASR text is wrong, correct it conservatively.',
    '8. Do not paraphrase beyond light correction.',
    '9. Keep every unit covered exactly once, in order, with no gaps or overlaps.',
    '10. Use the first unit timestamp as the subtitle start and the last unit timestamp as the subtitle end.',
    'Output format:',
    '[0-3] Subtitle text',
    '[4-6] Another subtitle text',
    'Rules:',
    '- Use one subtitle per line.',
    '- Each line must start with `[startIndex-endIndex]` using the exact `i` values from input.',
    '- Each line must cover a contiguous unit range.',
    '- Keep subtitle text concise, natural, and suitable for one subtitle item.',
    '- Keep English words properly spaced when needed, for example `Cloud Code`.',
    '- Treat the user-set max length as an upper bound, not a target. Do not pad cues just to approach the limit.',
    `- Strict hard limit: each subtitle item must be at most ${maxCharsPerLine} non-space characters.`,
    `- The user-set limit is exactly ${maxCharsPerLine}. Do not silently use any other limit.`,
    '- If one natural sentence would exceed the limit, split it into multiple contiguous subtitle items yourself.',
    '- There is no client-side fallback re-segmentation. Any item over the limit makes the output invalid.',
    '- Before finalizing each line, verify that its non-space character count stays within the limit.',
    '- Never cut through the middle of a clause if there is punctuation a few characters earlier.',
    '- Do not split fixed semantic units such as verb-object phrases, short instruction chains, or product/model names unless the length limit forces it.',
    '- Do not leave incomplete lead-ins or dangling tails alone when the adjacent units complete the same idea.',
    '- When punctuation appears shortly before the limit, split at that punctuation instead of extending past the limit.',
    '- Use a clearly longer pause only as supporting evidence when semantic split quality is otherwise similar.',
    '- Do not use blank lines.',
    '- Do not output JSON.',
    '- Do not output timestamps.',
    '- Do not output explanations, headings, or Markdown fences.',
    '- Stream complete final lines only.',
    ...inputOf(batch),
  ].join('\n'),
})

/** Asks for the same lines again as structured output, which can be parsed reliably. */
export const buildStructuredSegmentPrompt = (
  batch: SegmentBatch,
  maxCharsPerLine: number,
  draftText: string,
): SegmentationPrompt => ({
  system: [
    'You convert subtitle segmentation work into a structured schema result.',
    'Return data that matches the provided schema exactly.',
    'Keep the original language and preserve meaning.',
    'Do not add any fields that the schema does not define.',
    'If the media-subtitle-segmentation skill is available, follow it strictly.',
  ].join(' '),
  user: [
    ...INPUT_FORMAT,
    'Task:',
    '1. Return the final subtitle segmentation in `subtitleGroups`.',
    '2. Each item must contain `startIndex`, `endIndex`, and `text` only.',
    '3. Cover every input unit exactly once, in order, with no gaps or overlaps.',
    '4. Each item must cover a contiguous unit range.',
    '5. Prioritize semantic completeness first, punctuation second, and timing gaps only as a secondary tie-breaker.',
    '6. Keep subtitle text concise, natural, and suitable for one subtitle item.',
    `7. Use ${maxCharsPerLine} non-space characters as the target upper bound, but slight fluctuations are acceptable if needed.`,
    '8. Keep verb-object phrases, short instruction chains, noun phrases, and product/model names intact whenever possible.',
    '9. Avoid isolated lead-ins or dangling tails that depend on the next item to be understandable.',
    '10. Use longer pauses only as supporting evidence when semantic split quality is otherwise similar.',
    '11. Keep corrections conservative and do not invent content.',
    '12. Prefer a slightly shorter but semantically complete item over a longer item that cuts through a phrase.',
    '13. Do not split fixed semantic units such as verb-object phrases, short instruction chains, or product/model names unless unavoidable.',
    '14. Do not leave incomplete lead-ins or dangling tails alone when adjacent units complete the same idea.',
    ...(draftText ? ['Reference draft text from the streaming pass:', draftText] : []),
    ...inputOf(batch),
  ].join('\n'),
})

/**
 * Returns two lines, the heading and the whole list, which the builders spread into the end of
 * `user`. Without indentation the JSON stays on a single line, and a line break or quote inside a
 * transcript text is escaped, so it can't be read as another line of the instructions. The keys
 * are repeated for every unit, so one letter each keeps a long list short. A unit with index 3 and
 * the text "now" starts with "i":3 and ends with "t":"now". The planning pass hands in all units,
 * the other two just one batch.
 */
const inputOf = (units: readonly TranscriptUnit[]) => [
  'Input:',
  JSON.stringify(units.map(({ index, start, end, text }) => ({ i: index, s: start, e: end, t: text }))),
]
