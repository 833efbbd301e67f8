export { readStoredFacts } from './stored-facts'
