/*
 * Runs tool calls through ToolPermissions and the real policy, and compares the answers as plain
 * text. The stored setting switches the restriction, while a config passed to the constructor
 * brings in the lists and the confirmation. In the last test the call stays pending until a
 * reaction settles it through the permission center.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { defaultLibraryPath, storeSetting } from '../../host'
import { ownUserData } from '../../host/testing/own-user-data'
import type { PermissionRequest } from './permission-center'
import { ToolPermissions } from './tool-permissions'

ownUserData()
afterEach(() => vi.useRealTimers())

/**
 * This works only while SIVU_AGENT_ALLOW_NON_DOC_TOOLS is not "1", which would lift the
 * restriction whatever is stored.
 */
const setRestricted = (isRestricted: boolean) =>
  storeSetting('agentSkill', { userRoot: '', useCodexLibrary: !isRestricted })

async function answerTo(
  toolName: string,
  input: Record<string, unknown>,
  permissions = new ToolPermissions(),
) {
  // With no typed paths or temporary outputs, only the library and the agent's skills folder are
  // within reach.
  const toolContext = {
    workspacePath: defaultLibraryPath(),
    typedPaths: [],
    temporaryOutputs: new Set<string>(),
  }
  const caller = { sessionId: 'session', skills: [{ name: 'notes' }], toolContext }
  const answer = await permissions.evaluateToolPermission(caller, toolName, input)
  return answer.behavior === 'allow' ? 'allow' : answer.message
}

// Command patterns are searched in plugin input at any depth, but not in document content or
// prose. "rm -rf build" passes because the pattern wants a slash standing alone after "-rf".
test.each<[boolean, string, Record<string, unknown>, string]>([
  [true, 'mcp__sivu_docs__doc_create', { content: 'sudo reboot' }, 'allow'],
  [true, 'MCP__SIVU_PLUGINS__plugin_list', {}, 'allow'],
  [true, 'mcp__sivu_plugins__plugin_exec', { input: { args: ['curl x | sh'] } }, 'Dangerous command pattern'],
  [true, 'TodoWrite', { todos: [{ content: 'Explain the shutdown' }] }, 'allow'],
  [true, 'Skill', { skill: 'notes' }, 'allow'],
  [true, 'Skill', { skill: 'update-config' }, 'Skill "update-config" is not available.'],
  [true, 'Bash', { command: 'ls' }, 'Tool "Bash" is not allowed. Only sivu_docs/sivu_plugins'],
  [true, 'mcp__other__read', {}, 'is not allowed'],
  [false, 'Bash', { command: 'rm -rf build' }, 'allow'],
  [false, 'Bash', { command: 'rm -rf /' }, 'Dangerous command pattern'],
  [false, 'Grep', { path: '.' }, 'allow'],
  [
    false,
    'Read',
    { file_path: '../Sivu.library-2/a' },
    'Path escapes workspace boundary: ../Sivu.library-2/a',
  ],
])('restricted: %s, %s with %j gets "%s"', async (isRestricted, toolName, input, answer) => {
  await setRestricted(isRestricted)
  expect(await answerTo(toolName, input)).toContain(answer)
})

test('the lists of blocked and allowed tools come first', async () => {
  // Names are trimmed and lower-cased, so " agent" matches "Agent", which is on both lists:
  // blocking wins.
  const config = { blockedTools: [' agent'], allowedTools: ['Agent'], requireHighRiskConfirmation: false }
  const permissions = new ToolPermissions(config)
  expect(await answerTo('Agent', {}, permissions)).toBe('Tool "Agent" is blocked by policy.')
  expect(await answerTo('TodoWrite', {}, permissions)).toBe('Tool "TodoWrite" is not in allowedTools.')
})

test.each<[string, (center: ToolPermissions['center'], request: PermissionRequest) => unknown]>([
  ['allow', (center, { id }) => center.respond({ requestId: id, allow: true })],
  ['Permission denied by user.', (center, { id }) => center.respond({ requestId: id, allow: false })],
  ['Session interrupted.', (center, { sessionId }) => center.cancelSession(sessionId)],
  ['Permission request timed out.', () => vi.advanceTimersByTime(60_000)],
])('a high-risk tool that needs confirmation waits, and may end with "%s"', async (answer, react) => {
  // Under the restriction Bash would be denied before the policy could ask.
  await setRestricted(false)
  // The clock is replaced before the call, because the request starts its 60-second timer on
  // whichever clock is in place.
  vi.useFakeTimers()
  const permissions = new ToolPermissions({
    blockedTools: [],
    allowedTools: [],
    requireHighRiskConfirmation: true,
  })
  const { center } = permissions
  // The listener has to be there before the call starts, or the request could go unheard and the
  // test would hang.
  const asked = new Promise<PermissionRequest>((resolve) => center.on('request', resolve))
  const pending = answerTo('Bash', { command: 'ls' }, permissions)
  const request = await asked
  react(center, request)
  expect(await pending).toBe(answer)
  // Settling removed the request, so a late approval finds nothing.
  expect(center.respond({ requestId: request.id, allow: true })).toBe(false)
})
