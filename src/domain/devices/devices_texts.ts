import { defineTexts } from '../../kernel/texts'

export const devicesTexts = defineTexts({
  refreshError: 'The list of devices couldn’t be refreshed. Pull it down to try again.',
  statusMissing: (name: string) => `${name}’s status didn’t load. Try again in a moment.`,
  notSynced: (name: string) => `${name} hasn’t synced yet. Try again after its first sync.`,
  removed: (name: string) => `${name} was removed.`,
  noLongerShared: (name: string) => `${name} isn’t shared with you anymore.`,
  groupDeleted: (name: string) => `“${name}” was deleted on another phone.`,
  linkedCameraMissing: 'This camera isn’t in your account.',
  ungrouped: 'Not in a group',
  allDevices: 'All devices',
  camerasOrderingErrorMessage: 'The new order wasn’t saved, so your cameras are back in the old one. Try again.',
  groupsOrderingErrorMessage: 'The new order wasn’t saved, so your groups are back in the old one. Try again.',
})
