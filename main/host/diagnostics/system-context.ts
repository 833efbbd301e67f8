// The machine in five short texts: they go along with every logged error, so that an exported log explains itself.
import { totalmem } from 'node:os'
import type { GraphicsCard } from '../../platform'
import { application, architecture, osName, osVersion, processor } from './system'

const BYTES_PER_GIB = 1024 ** 3

let graphicsCards: readonly GraphicsCard[] = []

/** Known only some time after the start: the browser tells them. */
export function setGraphicsCards(cards: readonly GraphicsCard[]) {
  graphicsCards = cards
}

export const systemContext = () => ({
  cpu: processor,
  gpu: graphicsCards.map(({ model, memory }) => (memory ? `${model} ${memory}MB` : model)).join('\n'),
  memory: `${totalmem() / BYTES_PER_GIB} GB`,
  version: application.version,
  os: `${osName} ${osVersion()} ${architecture}`,
})
