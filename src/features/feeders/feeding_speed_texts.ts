import { defineTexts } from '../../kernel/texts'

export const feedingSpeedTexts = defineTexts({ low: 'Slow', mid: 'Medium', high: 'Fast' })
