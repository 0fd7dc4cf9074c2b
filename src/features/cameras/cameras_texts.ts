/*
 * Holds the wording for the camera list: its empty and failed states, the view modes, and the
 * short facts about a device such as signal, battery, plan and last sync. Fixed wordings are plain
 * strings; those that depend on a name, number or date are functions the caller fills in.
 */
import { defineTexts, plural } from '../../kernel/texts'

export const camerasTexts = defineTexts({
  camerasLoadError: 'Your cameras didn’t load',
  camerasLoadErrorHint: 'Check your signal, then try again.',
  refreshError: 'Your cameras couldn’t be updated. Pull down to try again.',
  camerasEmptyTitle: 'No cameras yet',
  camerasEmptyHint: 'Cameras and feeders show here as soon as they belong to your account.',

  viewMode: 'How cameras are shown',
  camerasViewType: {
    list: 'List',
    listByGroup: 'List in groups',
    item: 'Large pictures',
    itemByGroup: 'Large pictures in groups',
  },
  all: 'All',
  ungrouped: 'In no group',
  groups: 'Groups',

  openGallery: (name: string) => `Pictures of ${name}`,
  noPictureYet: 'No picture yet',
  latestPicture: (name: string) => `Latest picture of ${name}`,
  sharedWithYou: 'shared with you',
  newPictures: (count: number) => plural(count, 'new picture', 'new pictures'),

  signal: {
    excellent: 'Excellent signal',
    good: 'Good signal',
    fair: 'Fair signal',
    poor: 'Poor signal',
    none: 'No signal',
  },
  // Levels come as finished text and are inserted as they are, so the caller adds the unit: '80%'
  // gives “Battery 80%”, a bare '80' would give “Battery 80”.
  battery: (level: string) => `Battery ${level}`,
  batteryUnknown: 'Battery unknown',
  meterBattery: (level: string) => `Feed sensor battery ${level}`,
  externalBattery: (level: string) => `External battery ${level}`,
  hopper: (level: string) => `Hopper ${level} full`,
  hopperUnknown: 'Feed level unknown',
  memoryCard: (level: string) => `Memory card ${level} full`,
  storage: (level: string) => `Storage ${level} full`,
  storageUnknown: 'Storage unknown',
  full: 'FULL',

  onboarding: 'Still being set up',
  simActivation: 'Getting its SIM ready',
  onboardSimDeactivated: 'SIM is switched off',
  simActivationFailed: 'SIM didn’t activate',
  noPlan: 'No active plan',
  notPaid: 'Plan is unpaid',
  camerasLimitReached: 'Plan used up',

  syncedNow: 'Synced just now',
  // The short form “min” suits 1 as well as 5, so unlike hours and days this needs no plural.
  syncedMinutes: (count: number) => `Synced ${count} min ago`,
  syncedHours: (count: number) => `Synced ${plural(count, 'hour', 'hours')} ago`,
  syncedDays: (count: number) => `Synced ${plural(count, 'day', 'days')} ago`,
  // Expects a date that is already formatted for the reader.
  syncedOn: (date: string) => `Synced on ${date}`,
  neverSynced: 'Not synced yet',
})
