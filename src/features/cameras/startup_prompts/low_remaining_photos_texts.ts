import { defineTexts, pluralizeWithCount } from '../../../kernel/texts'

export const lowRemainingPhotosTexts = defineTexts({
  photoLimitTitle: 'Low on photos',
  photoLimitMessage: (left: number, name: string) => `${pluralizeWithCount(left, 'photo', 'photos')} left for ${name}`,
  photoLimitRenewal: {
    sdCard: (date: string) =>
      `It gets more on ${date}. If it runs out before then, new photos stay on its memory card.`,
    internal: (date: string) => `It gets more on ${date}. If it runs out before then, new photos stay in its storage.`,
  },
  photoLimitUntil: (date: string) => `Its plan is paid until ${date}.`,
  photoLimitNote: {
    sdCard: 'When its photos are used up, new ones stay on its memory card until the plan’s next month starts.',
    internal: 'When its photos are used up, new ones stay in its storage until the plan’s next month starts.',
  },
  photoLimitUpgradeTo: (plan: string) => `Get ${plan}`,
  actionUpgrade: 'Get more photos',
  actionSeePlans: 'See plans',
  actionAcknowledge: 'Got it',
})
