/**
 * Types the bundling of the host's programs and the folder that receives them.
 */
export const hostProgramsFolder: string
export default function buildHostPrograms(): Promise<void>
