import { defineTexts } from '../../../kernel/texts'

export const liveViewFlowTexts = defineTexts({
  liveView: 'Live view',
  liveViewOf: (name: string) => `Live view from ${name}`,

  actionProceed: 'Update',
  startLiveView: 'Start live view',
  watchQuestion: (name: string) => `Watch ${name} live?`,
  watchCosts: 'This uses its battery and live minutes.',
  buyMinutes: 'Buy minutes',
  addLiveView: 'Add live view',
  seePlan: 'See the plan',

  liveViewSubscriptionNotPaid: {
    title: 'This plan is unpaid',
    message: 'Live view works again once the bill is paid. You may need another card.',
    messageToOthers: 'Live view works again once the camera’s owner has paid the bill.',
  },
  liveViewWithoutPlan: {
    title: 'No active plan',
    message: 'Live view needs a plan. The camera’s owner can choose or resume one.',
  },
  hasNoLiveView: (name: string) => `${name} has no live view.`,
  liveViewNotInOwnersPlan: { title: 'No live view in this plan', message: 'The camera’s owner can add it.' },
  liveViewUpgradePlan: {
    title: 'No live view in this plan',
    message: 'The camera’s plan has to include live view first. You’ll see the price before you pay.',
  },
  liveViewAfterFirmwareUpdate: 'The camera updates at its next sync. Then try live view again.',
  liveViewUpdateFailed: 'The camera didn’t get your request to update. Try again.',
  liveViewAlreadyActive: {
    title: 'Someone is watching',
    message: 'Only one person at a time can watch a camera live. Try again in a few minutes.',
  },
  liveViewBatteryTooLow: {
    title: 'Battery too low',
    captureMessage: 'The battery is too low for live view. Replace it first.',
    continueMessage: 'The camera is saving what’s left of its battery. Replace it, then watch live.',
  },
  liveViewNotShared: 'You can view this camera, but not watch it live.',
  liveViewOnDemandOff: 'Quick connect is off. The camera’s owner can turn it on.',
  liveViewOutOfMinutes: {
    title: 'No live minutes left',
    message: 'New minutes come with the next month of the plan.',
    messageWithOffer: 'New minutes come with the next month of the plan. Or buy some now.',
    endingMessage: 'Live view ends with this month of the plan. The camera’s owner can buy minutes.',
    endingMessageWithOffer: 'Live view ends with this month of the plan. You can still buy minutes.',
  },
  liveView10minutes: { title: 'Low on live minutes', message: 'This camera has at most ten live minutes left.' },
  liveView5minutes: { title: 'Low on live minutes', message: 'This camera has at most five live minutes left.' },
  liveViewUnsupported: {
    title: 'No live view on this phone',
    message: 'The camera’s photos and videos still work here. To watch live, use another phone.',
  },
  liveViewCameraBusy: 'The camera isn’t ready yet. Try again later.',
  liveViewCameraNotReady: 'The camera needs a moment. Try again in ten seconds.',

  liveViewFirmwareUpdate: {
    title: 'Update the camera?',
    message:
      'Old firmware limits live view. The update erases the camera’s storage. Photos that are only there will be lost.',
  },
  settingsUpdateLimitationDialogTitle: 'Battery too low',
  updateNeedsBattery: 'The battery is too low for an update. Replace it first.',
  liveViewFirmwareUpdateRequiredPopUp: 'The camera wasn’t updated. You can update it later.',

  liveViewConnectionFails: 'Live view didn’t start. Try again in a moment.',
  liveViewTimeout: 'The camera didn’t answer. Try again in a moment.',
  liveViewConnectionLost: 'The connection to the camera was lost. Try again.',
  liveViewCameraStopped: 'The camera ended live view. Start it again to keep watching.',
  liveViewAccessLost: 'You can’t watch this camera anymore.',
  liveViewStreamEnded: {
    title: 'Live view ended',
    message: (minutes: number) => `You watched for ${minutes} minutes. Start again to keep watching.`,
    messageWithUpdate: 'With this firmware, live view ends after five minutes. Newer firmware allows fifteen.',
  },
})
