// The hosted AI service. The window refers to its providers by plugin ids such as "Sivu/gpt".
export { hostedProviderOf, hostedServiceCall, hostedServiceCancel } from './dispatch'
export { builtinPrompts } from './prompts/builtin'
