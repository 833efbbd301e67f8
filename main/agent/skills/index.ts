// Skills: folders of instructions that the agent loads when a task calls for them.
export { materializeSkills } from './materialize'
export { skillRequests } from './requests'
