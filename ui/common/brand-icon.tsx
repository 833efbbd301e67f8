import { Icon } from './icon'

interface BrandIconProps {
  /** A service's id, provider or name. */
  serviceId?: string
  className?: string
  width?: number
  height?: number
}

/** The logo of an AI service's provider, or a robot if there is none. */
export function BrandIcon({ serviceId, className, width = 20, height = 20 }: BrandIconProps) {
  const icon = iconKeyByService.get(resolveServiceKey(serviceId)) ?? 'mdi:robot-outline'
  const size = Math.min(width, height)
  return (
    <span className={className} style={{ display: 'inline-grid', placeItems: 'center', width, height }}>
      <Icon icon={icon} size={size} />
    </span>
  )
}

/** Maps the names of a service to one key: "Google Gemini", "google" and "gemini" all give "gemini". */
export function resolveServiceKey(text = ''): string {
  const key = text.toLowerCase().replace(/[^a-z0-9]/g, '')
  return aliasMap.get(key) ?? key
}

const aliasMap = new Map([
  ['google', 'gemini'],
  ['googlegemini', 'gemini'],
  ['geminiai', 'gemini'],
  ['claude', 'anthropic'],
  ['dashscope', 'qwen'],
  ['bigmodel', 'zhipu'],
  ['zhipuai', 'zhipu'],
])

const iconKeyByService = new Map([
  ['openai', 'streamline-logos:openai-logo'],
  ['anthropic', 'simple-icons:anthropic'],
  ['ollama', 'simple-icons:ollama'],
  ['gemini', 'simple-icons:googlegemini'],
  ['mistral', 'simple-icons:mistralai'],
  ['openrouter', 'lucide:route'],
  ['deepseek', 'simple-icons:deepseek'],
  ['groq', 'mdi:alpha-g-circle-outline'],
  ['volcengine', 'simple-icons:volkswagen'],
  ['xai', 'simple-icons:x'],
  ['moonshot', 'simple-icons:kuaishou'],
  ['qwen', 'simple-icons:alibabacloud'],
  ['zhipu', 'mdi:hexagon-multiple'],
  ['baichuan', 'mdi:alpha-b-circle-outline'],
  ['siliconflow', 'lucide:waves'],
  ['azureopenai', 'simple-icons:microsoftazure'],
  ['sivuai', 'mdi:robot-excited-outline'],
])
