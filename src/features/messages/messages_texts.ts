import { defineTexts } from '../../kernel/texts'

export const messagesTexts = defineTexts({
  messageCenterTitle: 'Messages',
  messageCenterLoadError: 'Your messages didn’t load',
  messageCenterEmptyTitle: 'No messages',
  messageCenterEmptyHint: 'News about your devices and your account shows up here.',
  actionRefresh: 'Refresh',
  messageCenterType: { account: 'Account', system: 'System', camera: 'Devices', marketing: 'News' },
  unread: 'unread',

  messageCenterRead: 'Read',
  messageCenterReadAll: 'Mark all as read',
  messageCenterReadDone: (title: string) => `“${title}” is marked as read.`,
  messageCenterReadError: (title: string) => `“${title}” is still unread. Try again.`,
  messageCenterReadAllDone: 'All messages are marked as read.',
  messageCenterReadAllError: 'Not every message was marked. Try again.',

  messageCenterDelete: 'Delete',
  messageCenterDeleteAlertTitle: 'Delete message?',
  messageCenterDeleteAlertSubtitle: (title: string) => `“${title}” will be deleted for good.`,
  messageCenterDeleted: (title: string) => `“${title}” was deleted.`,
  messageCenterDeleteError: (title: string) => `“${title}” wasn’t deleted. Try again.`,

  messageCenterError: 'The message didn’t load',
  messageCenterGone: (title: string) => `“${title}” was deleted on another phone.`,

  notificationsOff: 'Hear about new photos even when the app is closed.',
  notificationsAsk: 'Turn on',
})
