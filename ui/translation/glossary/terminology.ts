// Lists the translation sources that support a glossary.

const TERMINOLOGY_UNSUPPORTED_SERVICE_IDS = ['google', 'bing', 'deepl', 'azure', 'tencentmechinetranslation']
const TERMINOLOGY_UNSUPPORTED_PLUGIN_IDS = ['googleai', 'microsoftai']

const isOutside = (unsupportedIds: string[]) => (id: string | undefined) =>
  !['', ...unsupportedIds].includes(id?.trim().toLowerCase() ?? '')

/** Checks AI services and the providers of the PDF translation plugin. */
export const serviceSupportsTerminologyConstraint = isOutside(TERMINOLOGY_UNSUPPORTED_SERVICE_IDS)
export const pluginSupportsTerminologyConstraint = isOutside(TERMINOLOGY_UNSUPPORTED_PLUGIN_IDS)
