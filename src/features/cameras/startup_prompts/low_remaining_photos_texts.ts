import { defineTexts, pluralizeWithCount } from '../../../kernel/texts'

export const lowRemainingPhotosTexts = defineTexts({
  photoLimitTitle: 'Low on photos',
  photoLimitMessage: (left: number, name: string) => `${pluralizeWithCount(left, 'photo', 'photos')} left for ${name}`,
  photoLimitUntil: (date: string) => `Its plan renews on ${date}.`,
  photoLimitNote: {
    sdCard: 'Until then, new photos stay on its memory card.',
    internal: 'Until then, new photos stay in its storage.',
  },
  photoLimitUpgradeTo: (plan: string) => `Get ${plan}`,
  actionUpgrade: 'Get more photos',
  actionSeePlans: 'See plans',
  actionAcknowledge: 'Got it',
})
