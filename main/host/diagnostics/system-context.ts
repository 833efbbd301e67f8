// Describes the machine in a few short texts, which are logged together with errors.
import { totalmem } from 'node:os'
import type { GraphicsCard } from '../../platform'
import { application, architecture, osName, osVersion, processor } from './system'

const BYTES_PER_GIB = 1024 ** 3

let graphicsCards: readonly GraphicsCard[] = []

/** Called some time after the start, because the browser has to list the cards first. */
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
