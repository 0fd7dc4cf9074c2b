import { defineTexts } from '../../../kernel/texts'

export const sdIssueTexts = defineTexts({
  actionDismiss: 'Not now',
  actionFormat: 'Erase',
  formatFailed: 'Nothing was erased. Try again.',
  card: {
    title: 'Memory card problem',
    replaceMessage: (name: string) => `${name} finds no working memory card. Put in another one.`,
    errorMessage: (name: string) => `${name} can’t write to its memory card. Erasing it may help.`,
    formatTitle: 'Erase the memory card?',
    formatMessage: (name: string) =>
      `This deletes every photo and video on the card of ${name}. What’s in your gallery stays.`,
  },
  internal: {
    title: 'Storage problem',
    replaceMessage: (name: string) => `${name} can’t use its storage. Have the camera repaired or replaced.`,
    errorMessage: (name: string) => `${name} can’t write to its storage. Erasing it may help.`,
    formatTitle: 'Erase the storage?',
    formatMessage: (name: string) =>
      `This deletes every photo and video stored in ${name}. What’s in your gallery stays.`,
  },
})
