import { defineTexts } from '../../../kernel/texts'

export const beyondPlanTexts = defineTexts({
  limitOfOwner: (device: string) => `The plan of ${device} is used up. Its owner can change that.`,

  photoLimitTitle: 'No photos left',
  photoLimitMessageShort: (device: string) => `${device} has used all photos of its plan. A larger plan has more.`,
  photoLimitUpgradeTo: (plan: string) => `Get ${plan}`,
  actionUpgrade: 'See plans',

  purchaseTitle: 'No videos left',
  purchaseMessage: (price: string | undefined) =>
    `The plan’s videos are used up. You can buy more${price ? `: one costs ${price}` : ''}.`,
  purchaseActions: { one_video: 'One video', package: (count: number) => `${count} videos` },
  doNotAskAgain: 'Buy more without asking until I log out',
})
