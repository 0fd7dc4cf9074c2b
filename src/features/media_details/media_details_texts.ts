/*
 * Collects the texts of the media pages in one object, from which the components read by key.
 * Entries with changing parts are functions, and the names of the moon phases come from the
 * weather texts, so both places share one wording.
 */
import { defineTexts } from '../../kernel/texts'
import { weatherValueTexts } from '../../models/gallery/weather_texts'

export const mediaDetailsTexts = defineTexts({
  // Expects formatted numbers, as the page's title adds the thousands separators first: '3' and
  // '25' give “3 of 25”.
  title: (position: string, total: string) => `${position} of ${total}`,
  takenBy: (kind: string, camera: string) => `${kind} from ${camera}`,

  tagsShow: 'Show animals',
  tagsHide: 'Hide animals',
  moreDetails: 'More details',

  galleryEmpty: 'More photos didn’t load. Try again.',
  galleryErrorTitle: 'The photos didn’t load',
  previewOnly: 'Preview only.',
  photoFailed: 'The photo didn’t load.',
  colorsFailed: 'The colors didn’t load.',

  videoFailed: 'This video doesn’t play right now.',
  videoIsSlow: 'The video loads slowly. Still trying…',
  play: 'Play',
  pause: 'Pause',
  back: 'Back 5 seconds',
  forward: 'Forward 5 seconds',
  seek: 'Place in the video',
  fullScreen: 'Full screen',
  leaveFullScreen: 'Leave full screen',

  information: 'Information',
  // Inserts the number as it is, so zone 2 reads “Triggered in zone 2”.
  triggeredZone: (zone: number) => `Triggered in zone ${zone}`,
  weatherUnavailableData: 'The weather at the time isn’t available.',
  weatherUnavailableLocation: 'Photos come with the weather once the camera has a location.',
  pressure: { rising: 'rising', steady: 'steady', falling: 'falling' },
  badges: {
    video: 'Video preview',
    hd: 'HD',
    fourK: '4K',
    onDemand: 'On demand',
    panoramic180: '180°',
    panoramic360: '360°',
  },
  moonPhase: weatherValueTexts.moonPhase,
})
