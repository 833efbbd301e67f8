// The hosted AI service, which the window names by plugin ids such as "Sivu/gpt".
export { hostedProviderOf, hostedServiceCall, hostedServiceCancel } from './dispatch'
export { builtinPrompts } from './prompts/builtin'
