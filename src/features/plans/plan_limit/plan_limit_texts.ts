import { defineTexts } from '../../../kernel/texts'

export const planLimitTexts = defineTexts({
  limitReachedLate: (device: string, isVideo: boolean) =>
    `${device} has used all ${isVideo ? 'videos' : 'photos'} of its plan. Ask again to see how to get more.`,
  limitOfOwner: (device: string) => `${device}’s plan is used up. Its owner can change that.`,

  photoLimitTitle: 'No photos left',
  photoLimitMessageShort: (device: string) => `${device} has used all photos of its plan. A larger plan has more.`,
  photoLimitUpgradeTo: (plan: string) => `Get ${plan}`,
  actionUpgrade: 'See plans',

  purchaseTitle: 'No videos left',
  purchaseMessage: (one: string | undefined, packageOf30: string | undefined) => {
    const prices = [one && `one costs ${one}`, packageOf30 && `30 cost ${packageOf30}`].filter(Boolean).join(', ')
    return `The plan’s videos are used up. You can buy more${prices && `: ${prices}`}.`
  },
  purchaseActions: { one_video: 'One video', package: (count: number) => `${count} videos` },
  doNotAskAgain: 'Buy single videos without asking until I log out',
})
