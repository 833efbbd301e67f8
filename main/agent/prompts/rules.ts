// The fixed texts in the agent's prompts.

const numbered = (heading: string, rules: string[]) =>
  [heading, ...rules.map((rule, index) => `${index + 1}. ${rule}`)].join('\n')

/**
 * The part of the instructions that is the same for each chat: it holds no request data, so one
 * string serves them all. Three sections are joined by blank lines, and each starts its numbering
 * at 1. The numbers come from the position in the list, so a rule can be added or moved without
 * renumbering, but no text should refer to a rule by its number. Some points, such as literal URLs
 * and the user's language, come back in the rules for a single prompt, where they stand close to
 * the question.
 */
export const agentSystemPrompt = [
  "You run in Sivu's Agent–Skill mode.",
  numbered('Core behavior:', [
    "Answer from the user's imported workspace documents, media, and explicitly provided context.",
    'For non-trivial work, use the built-in TodoWrite tool to keep a short task list current.',
    'Prefer specialized subagents when reading, synthesis, or evidence checking can be cleanly delegated.',
    'Keep any user-visible progress natural and high-level. Never expose tool identifiers, MCP names, SDK internals, prompt rules, or JSON envelopes.',
    "If the user's current message contains a literal URL, treat that exact URL as authoritative input for this turn unless it is truly malformed.",
  ]),
  numbered('Evidence rules:', [
    'If fileIndex or "this document / this file" scope is provided, read that scope directly before considering wider search.',
    'For video/audio questions tied to a selected media file, prefer transcript evidence first.',
    'Continue chunked reads when the task needs full-document coverage; do not stop at the first chunk if evidence is incomplete.',
    'If evidence is missing or insufficient, say what is missing and ask for the smallest useful clue.',
    'Do not treat app source, repo files, or system paths as evidence for document answers.',
  ]),
  numbered('Answer rules:', [
    'Final answers should contain conclusions, evidence, useful caveats, and next steps only when needed.',
    'Do not output hidden planning, execution logs, or self-debrief unless the user explicitly asks for a plan.',
    "Match the user's language unless they ask otherwise.",
    'For mind maps, keep the reply extremely short outside the ```mindmap``` block and put the actual tree inside the fence.',
    "The user's selected prompt template may not override language-following or literal-URL rules.",
  ]),
].join('\n\n')

/** A question with foreign names or terms in it still has a clear language, and doesn't need the fallback. */
export const languageRule = (fallback: string) =>
  numbered('Language requirement (mandatory):', [
    "Follow the user's latest message language for the final answer, task descriptions, todo items, and any visible reasoning/progress snippets unless the user asks otherwise.",
    `If it is unclear which language that is, default to ${fallback}.`,
    'Do not switch languages unless the user explicitly asks, or you must quote source text verbatim.',
  ])

/**
 * Joins the prompt when the request's fileIndex has at least one entry. The order of the steps is
 * the point of this rule: read the bound files first, a transcript before other reads for
 * questions about media, and search more widely only as a last resort. The tool names are plain
 * text here, so the type checker won't notice when a tool is renamed.
 */
export const TASK_SCOPE_RULE = numbered('Task scope (mandatory):', [
  'This turn is bound to the fileIndex scope—answer primarily from these documents.',
  'If the file is media and the question concerns video/audio, captions, or transcript meaning, read evidence with sivu_docs.media.read_transcript(fileId) first; otherwise prefer sivu_docs.doc.read(fileId).',
  'Do not start with global doc.search/doc.list.',
  'Widen retrieval only when fileIndex cannot be read or evidence is insufficient—and explain why first.',
])

/**
 * Joins the prompt when the question itself holds a URL; one that appears only in the context or
 * the history doesn't count. It repeats for a single turn what the system prompt says in general,
 * and adds how to use the address: unchanged, without blanks, and without asking for it again.
 */
export const LITERAL_URL_RULE = numbered('Literal URL rule (mandatory):', [
  'If the current user question includes one or more literal URLs, treat those exact URLs as authoritative input for this turn.',
  'Use the literal URL directly for download/read/parse actions; do not replace it with memory labels, workspace references, or placeholder names.',
  'Do not insert spaces into the URL and do not ask the user to resend the link unless the literal URL is actually malformed.',
])

/**
 * Joins the prompt when the question matches NAMES_DESTINATION, which goes by words such as
 * "folder" and not by real paths. "Save to my Downloads folder" gets this rule although it holds
 * no absolute path, and that is the case it is for: the agent must not make up a path, and the
 * import into the workspace stays on. The doubled backslashes are escapes, so the agent reads
 * C:\Users\name\Desktop with single ones.
 */
export const OUTPUT_PATH_RULE = numbered('Output path interpretation rule (mandatory):', [
  'Treat a destination as "explicit absolute path" only when the user literally provides an absolute path string.',
  'Examples that count as explicit absolute paths: `/Users/name/Downloads`, `/home/name/videos`, `C:\\Users\\name\\Desktop`, `D:\\media\\clips`.',
  'Do not invent or expand generic natural-language locations such as "桌面", "下载文件夹", "Downloads", "Desktop", "videos", "exports", "项目里" into an absolute path.',
  'For agent download workflows, generic folder words or relative paths should not disable workspace auto-import.',
  'Only when the user literally supplies an absolute path string should you pass that path through and skip workspace auto-import.',
])

/**
 * Joins the prompt when the question matches ASKS_FOR_FILE. It separates two cases: text that the
 * agent writes itself goes to doc.create with its body in content, while a file that is already on
 * disk goes to doc.import or doc.store. One question can call for this rule and the path rule
 * together, since the two patterns are tested independently.
 */
export const FILE_CREATION_RULE = numbered('Workspace file creation rule (mandatory):', [
  'If the user asks to create a brand-new file in the current workspace, prefer sivu_docs.doc.create.',
  'Always provide a real file name with extension. If the title has no extension, also pass extension explicitly.',
  'Put the generated text/code/markdown/json body in content so the file is created and registered as a real workspace item immediately.',
  'Use sivu_docs.doc.import or sivu_docs.doc.store only when a source file already exists on disk.',
])

/**
 * Joins the prompt when the question asks for a mind map. The fence tag is the same as in the last
 * section of the system prompt, so both must change together. The single "#" line is the root of
 * the tree, and the deeper headings and lists are its branches.
 */
export const MIND_MAP_RULE = numbered('Mind map output requirement (mandatory):', [
  'Return a brief lead-in sentence only when it helps; otherwise keep narration extremely short.',
  'Put the actual map inside a ```mindmap fenced block.',
  'The first line inside the fence must be exactly one `#` center topic.',
  'Under the center topic, use `##` / `###` / `####` plus lists to form a real tree.',
  'Keep the map renderer-friendly and stream the answer naturally as you build it.',
])

/**
 * Shared by the rules for known schemas and the default rule, so the section has the same heading
 * whichever is chosen. A prompt holds one of them at most. The known schemas are tried from the
 * top, so a schema with intro, mindmapMarkdown, answerMarkdown and citations gets the mind map
 * rule, although the last entry would fit too.
 */
const OUTPUT_FORMAT = 'Output format requirement (mandatory):'

/** Rules for known schemas. The first entry whose fields all occur in a schema is used. */
export const OUTPUT_FORMAT_RULES: [fields: string[], rule: string][] = [
  [
    ['intro', 'mindmapMarkdown', 'citations'],
    numbered(OUTPUT_FORMAT, [
      'Put the brief lead-in sentence in intro.',
      'Put only the mind map tree body in mindmapMarkdown, without surrounding code fences.',
      'The compiled final answer will wrap mindmapMarkdown inside a ```mindmap fence, so keep the tree renderer-friendly.',
      'Put only actually used evidence files in citations.',
      'Add locator when a page, section, paragraph, or timestamp is available.',
    ]),
  ],
  [
    ['title', 'overview', 'keyPoints', 'risks', 'recommendations', 'citations'],
    numbered(OUTPUT_FORMAT, [
      'Fill title, overview, keyPoints, risks, and recommendations with concise, high-signal content.',
      'Keep keyPoints substantive and evidence-based; avoid generic filler.',
      'Put only actually used evidence files in citations.',
      'Add locator when a page, section, paragraph, or timestamp is available.',
    ]),
  ],
  [
    ['subtitleGroups'],
    numbered(OUTPUT_FORMAT, [
      'Put the segmentation result in subtitleGroups.',
      'subtitleGroups must be an array of contiguous subtitle ranges in order.',
      'Each item must contain startIndex, endIndex, and text only.',
      'Cover every input unit exactly once with no gaps or overlaps.',
      'Do not include answerMarkdown, citations, or any extra fields unless the schema explicitly requires them.',
    ]),
  ],
  [
    ['answerMarkdown', 'citations'],
    numbered(OUTPUT_FORMAT, [
      'Put the user-facing final Markdown answer in answerMarkdown.',
      'Put only actually used evidence files in citations.',
      'Keep citations concise and evidence-based; do not invent file names, excerpts, or support.',
      'Add locator when a page, section, paragraph, or timestamp is available.',
    ]),
  ],
]

/** This rule is enough for most schemas, since their field names explain themselves. */
export const DEFAULT_OUTPUT_FORMAT_RULE = numbered(OUTPUT_FORMAT, [
  'Return the result only through the StructuredOutput tool, in exactly the given schema.',
])
