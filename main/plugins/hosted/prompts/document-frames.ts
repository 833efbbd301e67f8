// The instructions in front of a document that the model should summarise or turn into a mind map.

export const summaryFrame = (prompt?: string): string =>
  `${prompt || SUMMARY_INSTRUCTION}\n\nText to summarize:`

export const mindMapFrame = (prompt?: string): string =>
  prompt
    ? `${prompt}\n\n${MIND_MAP_CONSTRAINTS}\n\nText to generate mind map:`
    : `${MIND_MAP_INSTRUCTION}\n\nInput text:`

const SUMMARY_INSTRUCTION = `Create a comprehensive and elegantly structured summary of the following text. Respond in the same language as the input text content:

SUMMARY STRUCTURE REQUIREMENTS
1. Title and overview
   - Begin with a single level-1 title that opens with a fitting emoji.
   - Follow it with an overview of two to three sentences.
2. Sections
   - Divide the summary into three to five level-2 sections.
   - Open each section heading with an emoji.
3. Presentation
   - Mix short paragraphs and bullet lists.
   - Put quotes in quotation marks and critical terms in bold.
   - Keep the terminology of the source.
4. Layout
   - Leave blank lines between blocks, and put horizontal rules between major sections.
   - Present numbers in lists or tables.
5. Closing
   - End with a section "## 📝 Summary" or "## 🔍 Conclusion" that gives two or three takeaways.

CONTENT REQUIREMENTS
1. Include only what the text says explicitly.
2. Be factually accurate.
3. Put the most important information first.
4. Do not repeat anything across sections.
5. Use clear, professional language.
6. Use terminology exactly as the source does.
7. Add nothing of your own.
8. Give no personal opinions.`

const MIND_MAP_CONSTRAINTS = `Mind map output constraints:
1. Wrap the final result in a fenced code block that opens with \`\`\`mindmap.
2. Inside the block, use only Markdown headings of levels 1 to 4 and bullet lists.
3. Write no explanatory paragraphs under headings.
4. Keep headings short, like the labels of nodes.
5. Give one short fact per bullet, and split long lines into several bullets.
6. Prefer 3–6 primary branches, 2–4 sub-branches per branch and 2–3 bullets per sub-branch.
7. Keep the terminology of the source, and add nothing that it does not support.
8. Use no emoji or icons.`

const MIND_MAP_INSTRUCTION = `Create a concise and well-structured mind map in Markdown format from the following content. Respond in the same language as the input text.

OUTPUT FORMAT
- Wrap the result in a fenced code block that opens with \`\`\`mindmap.
- Use only Markdown headings of levels 1 to 4 and bullet lists.
- Write no paragraphs, prose summaries or narrative blocks.
- Use no emoji or icons.

MIND MAP STRUCTURE
- One level-1 heading names the central topic.
- Give it 3–6 level-2 branches, and each branch 2–4 level-3 subtopics.
- Use level 4 only when a subtopic truly needs it.
- Put 2–3 bullets under level-3 or level-4 headings for evidence, examples, constraints or actions.

NODE WRITING RULES
- Write short labels rather than sentences: about 4–12 Chinese characters or 2–8 English words a heading.
- Give one idea per bullet, and split long sentences.
- Keep siblings parallel and balanced.
- When the source has a hierarchy of headings or chapters, keep it first and then refine it.

CONTENT RULES
- Include only what the source supports.
- Be accurate, and keep the terminology of the source.
- Put concepts, relationships, steps, comparisons and risks first.
- Reorganize a long or messy source into a tree without inventing content.`
