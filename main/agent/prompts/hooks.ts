// Hooks that add working rules to the session, to every prompt, and to every new subagent.
import type { HookCallbackMatcher } from '@anthropic-ai/claude-agent-sdk'

/**
 * Joined with blanks into one paragraph, which the hooks hand over as additional context.
 */
const WORKING_RULES = [
  'Use the built-in TodoWrite tool for non-trivial multi-step work and keep the list current.',
  'Prefer specialized subagents when the task naturally splits into reading, synthesis, or evidence-checking work.',
  'When a specialist subagent has matching preloaded skills, prefer delegating the task to that specialist.',
  'Keep user-visible progress high-level and natural; never mention raw tool identifiers or SDK internals.',
  "When writing Todo items or progress summaries, use short user-facing semantic action phrases that follow the user's language. If the user's language is unclear, use English.",
  "When reporting subagent task descriptions or summaries, prefer natural user-facing phrases that follow the user's language. If the user's language is unclear, use English. Never use raw subagent ids, route ids, or tool names as the main label.",
  'Do not describe drafting or writing the answer as saving a file. Mention saving to the project only when an actual file save or export step will really happen.',
].join(' ')

/**
 * Kept apart from WORKING_RULES because a subagent reports to the parent agent and not to the
 * user.
 */
const SUBAGENT_RULES =
  "Return concise evidence notes to the parent agent. Use any preloaded skills when they match. Describe your task and progress with short user-facing phrases that follow the user's language. If the user's language is unclear, use English. Do not use raw subagent ids or tool names as the main label. Do not write a user-facing final answer unless explicitly asked."

/**
 * The prompt only switches the working rules on or off; its text goes into no hook. The choice is
 * made once, when the hooks are built. Subagents get their rules even when the prompt is blank.
 */
export function buildAgentHooks(prompt: string) {
  const context = prompt.trim() ? WORKING_RULES : ''
  return {
    SessionStart: [addContext('SessionStart', context)],
    UserPromptSubmit: [addContext('UserPromptSubmit', context)],
    SubagentStart: [addContext('SubagentStart', SUBAGENT_RULES)],
  }
}

/**
 * The event name must be the same as the key under which the matcher is registered, since it tells
 * the SDK which event the output is for. No matcher pattern is set, so the callback runs for every
 * event of its kind. It ignores its input and lets the session continue.
 */
const addContext = (
  hookEventName: 'SessionStart' | 'UserPromptSubmit' | 'SubagentStart',
  additionalContext: string,
): HookCallbackMatcher => ({
  hooks: [async () => ({ continue: true, hookSpecificOutput: { hookEventName, additionalContext } })],
})
