import type { CardPart } from '../../domain/home/card_part'
import { needsPlan, PlanButton } from './plan_button'

export const cardParts: readonly CardPart[] = [
  { place: 'button', key: 'plan', isShown: needsPlan, Content: PlanButton },
]
