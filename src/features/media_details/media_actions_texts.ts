import { defineTexts } from '../../kernel/texts'

export const mediaActionsTexts = defineTexts({
  tools: 'Actions',
  favorite: 'Favorite',
  share: 'Share',
  delete: 'Delete',
  deleted: 'Deleted',
  colors: { none: 'Colors', enhanced: 'Enhanced', colorized: 'Colorized' },

  colorsHintTitle: 'The night in color',
  colorsHint: { first: 'Tap here for a clearer photo.', second: 'Tap again to see it in color.' },

  deleteTitle: { photo: 'Delete this photo?', video: 'Delete this video?' },
  deleteForGood: 'It’ll be gone for everyone who sees this camera.',
  deleteToTrash: 'It moves to Deleted photos, for everyone who sees this camera. You can bring it back for a while.',

  colorizationError: 'No colors for this photo right now. Try again later.',

  // Texts for requesting a better version: `photo` is an HD photo, `fourK` is a 4K photo, and `video` is the whole
  // video if the camera has only sent a preview.
  hq: {
    request: { photo: 'Get HD photo', fourK: 'Get 4K photo', video: 'Get HD video' },
    pending: { photo: 'HD requested', fourK: '4K requested', video: 'Video requested' },
    complete: { photo: 'HD photo received', fourK: '4K photo received', video: 'HD video received' },
    failed: {
      photo: 'The camera couldn’t send the HD photo.',
      fourK: 'The camera couldn’t send the 4K photo.',
      video: 'The camera couldn’t send the HD video.',
    },
  },
  hqRequestError: 'The request didn’t go through. Try again.',
  limits: {
    pendingTitle: 'Too many requests for now',
    pending: (camera: string) => `Others from ${camera} are still on their way. Try again once they’re here.`,
    // These two also appear if the plan is paused or missing.
    photoLimit: (camera: string) => `The HD photo from ${camera} can’t be sent now. Ask again to see why.`,
    videoLimit: (camera: string) => `The HD video from ${camera} can’t be sent now. Ask again to see why.`,
    thisCamera: 'this camera',
  },
})
