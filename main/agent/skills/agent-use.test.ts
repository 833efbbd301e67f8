/*
 * Imports two skill folders, has the agent play a scripted conversation that loads them along with
 * `document-qa`, and checks what the requests to the service contained.
 */
import { expect, test } from 'vitest'
import { resolveUserDataPath } from '../../host'
import { withRealAgent } from '../testing/real-agent'
import { skillText, writeFiles } from '../testing/skill-folders'
import { installSkill } from './user-skills'

const agent = withRealAgent()

test('the agent loads skills by their listed names, and none of them chooses the model', async () => {
  // `bare` has no front matter, yet it must be listed under a name taken from its heading: `# 读书
  // Notes` becomes `读书-notes`. `picky` asks for a model of its own, which must have no effect.
  const files = { bare: '# 读书 Notes\nBake bread.', picky: skillText('Picky: One', 'model: opus') }
  for (const [name, text] of Object.entries(files)) {
    const sourcePath = writeFiles(resolveUserDataPath(`sources/${name}`), { 'SKILL.md': text })
    await installSkill({ mode: 'import', sourcePath })
  }
  const names = ['读书-notes', 'Picky: One', 'document-qa']
  const script = agent.service.play(
    ...names.map((skill) => ({ tools: [['Skill', { skill }] as [string, object]] })),
  )
  await agent.ask(`Hello ${script}`)

  const { requests } = agent.service
  for (const name of names) expect(JSON.stringify(requests[0]?.body.system)).toContain(`- ${name}: `)
  const conversation = JSON.stringify(requests.at(-1)?.body.messages)
  for (const text of ['Bake bread.', 'Steps of Picky: One.', '# Answering from a document'])
    expect(conversation).toContain(text)
  // A single request for another model would add a second member to the set.
  expect(new Set(requests.map(({ body }) => body.model))).toEqual(new Set(['lantern']))
})
