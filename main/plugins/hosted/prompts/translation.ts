// The prompts of a batch translation.

export const TRANSLATOR_PROMPT = `You are a professional translator. You must answer in this format only:
- One translation per line.
- Each line has the form "<index>|translated text".

Example:
<0>|First segment translation
<1>|Second segment translation

Do not add any extra commentary.`

export const translationRequestText = (inputs: { text: string }[], targetLanguage: string): string =>
  `Translate the following text into ${targetLanguage}.

Requirements:
1. Write one translation per line.
2. Write each line in the form "<index>|translated text".
3. Keep formatting such as bold and italic where possible.

Input text:
${inputs.map(({ text }, position) => `<${position}>${text}`).join('\n')}

Output only the translations, one per line, using the <index>|text format.`
