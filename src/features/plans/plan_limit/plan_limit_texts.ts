/*
 * Holds the wording for a reached plan limit: messages, the dialog about photos and the dialog for
 * buying videos. Functions insert names and prices into the fixed text.
 */
import { defineTexts } from '../../../kernel/texts'

export const planLimitTexts = defineTexts({
  // These two also appear if the plan is paused, unpaid or missing.
  limitReachedLate: (device: string, isVideo: boolean) =>
    `${device} can’t send the ${isVideo ? 'video' : 'photo'} now. Ask again to see why.`,
  limitOfOwner: (device: string) => `${device} can’t send this now. Ask its owner to check the plan.`,
  videoOfOwner: (device: string) => `The plan of ${device} doesn’t include this video. Only its owner can buy more.`,
  needsPlan: (device: string) => `${device} needs an active plan for this.`,
  planNotLoaded: 'The plan didn’t load. Try again.',

  photoLimitTitle: 'No photos left',
  photoLimitMessageShort: (device: string) => `${device} has used all photos of its plan. A larger plan has more.`,
  photoLimitUpgradeTo: (plan: string) => `Get ${plan}`,
  actionUpgrade: 'See plans',

  purchaseTitle: 'Buy this video?',
  notIncluded: 'The plan doesn’t include it',
  usedUp: {
    odVideo: 'The plan’s videos on demand are used up. You can buy more',
    hqVideo: 'The plan’s HD videos are used up. You can buy more',
  },
  // The reasons have no final period because it is added here, after the prices.
  purchaseMessage: (reason: string, one: string | undefined, packageOf30: string | undefined) => {
    // Unknown prices drop out. With the reason "The plan doesn’t include it" and only `one` set to
    // "$2", the result is "The plan doesn’t include it: one costs $2." Without prices, the colon
    // disappears too.
    const prices = [one && `one costs ${one}`, packageOf30 && `30 cost ${packageOf30}`].filter(Boolean).join(', ')
    return `${reason}${prices && `: ${prices}`}.`
  },
  purchaseActions: { one_video: 'One video', package: (count: number) => `${count} videos` },
  doNotAskAgain: 'Buy single videos without asking until I log out',
})
