import type { ScoreRecognitionStatus } from './antler_score_status'
import type { GalleryItemModel, TagBoxModel } from './gallery_item_model'

/** Label and colors of a tag, for its chip and for the box around the animal. */
export interface TagLabelAndColors {
  readonly label: string
  readonly color: string
  readonly textColor: string
}

const onDark = '#eeeeee'
const onLight = '#1b1b1f'

/** Colors and labels for the tags of recognized animals. The keys are the server's names. */
const labelsAndColors = new Map<string, Partial<TagLabelAndColors> & { color: string }>([
  ['Cattle', { color: '#8e2e2c' }],
  ['Animal', { color: '#6c4b6a' }],
  ['Armadillo', { color: '#2b4141' }],
  ['Axis Doe', { color: '#3a847d' }],
  ['Axis Buck', { color: '#4bbeaf', textColor: onLight }],
  ['Bear Black', { color: '#521011', label: 'Black Bear' }],
  ['Bear Brown', { color: '#995b10', label: 'Brown Bear' }],
  ['Deer', { color: '#823200' }],
  ['Elk bull', { color: '#008afd9e' }],
  ['Elk cow', { color: '#0a5fa9' }],
  ['Fallow Doe', { color: '#106a54' }],
  ['Bird', { color: '#81a9b1', textColor: onLight }],
  ['Caribou', { color: '#2a1b96' }],
  ['Cougar', { color: '#971f5b' }],
  ['Coyote', { color: '#423f82' }],
  ['Fox', { color: '#b74709' }],
  ['Gator', { color: '#164726' }],
  ['Hare', { color: '#650d1b' }],
  ['Hog', { color: '#9a2a25' }],
  ['Human', { color: '#d1d1d1', textColor: onLight }],
  ['Moose bull', { color: '#68b684', textColor: onLight }],
  ['Moose cow', { color: '#68b684', textColor: onLight }],
  ['Mule Deer Buck', { color: '#3d95c7', textColor: onLight }],
  ['Mule Deer Doe', { color: '#3d95c7', textColor: onLight }],
  ['Porcupine', { color: '#552271' }],
  ['Possum', { color: '#b18209' }],
  ['Pronghorn', { color: '#da5e05' }],
  ['Raccoon', { color: '#000000' }],
  ['Ram', { color: '#6c0c33' }],
  ['Sika Buck', { color: '#6dc200a3' }],
  ['Sika Doe', { color: '#6dc200a3' }],
  ['Skunk', { color: '#d9dd92', textColor: onLight }],
  ['Squirrel', { color: '#dd7230' }],
  ['Turkey', { color: '#c24c58' }],
  ['Turkey Hen', { color: '#c24c58' }],
  ['Turkey Jake', { color: '#c24c58' }],
  ['Turkey Tom', { color: '#c24c58' }],
  ['Vehicle', { color: '#1f1a52' }],
  ['White Tail Buck', { color: '#0b52ad', label: 'Whitetail Buck' }],
  ['White Tail Doe', { color: '#0b52ad', label: 'Whitetail Doe' }],
  ['Wolf', { color: '#727c84' }],
])

/** Returns the label and colors of a tag. The user's own tags and boxes without a tag have default colors. */
export function getTagLabelAndColors(name = ''): TagLabelAndColors {
  return { label: name, color: '#424659', textColor: onDark, ...labelsAndColors.get(name) }
}

// Tag of the only animal whose antlers can be scored.
const scoredTag = 'White Tail Buck'
const isBuckBox = ({ tag }: TagBoxModel): boolean => tag?.name === scoredTag

/** Boxes around the recognized animals. Empty until the item's details are loaded. */
export const recognitionBoxes = (item: GalleryItemModel): readonly TagBoxModel[] => item.animalRecognitionResults ?? []

export const hasBuckBox = (item: GalleryItemModel): boolean => recognitionBoxes(item).some(isBuckBox)

export const buckScoreStatus = (item: GalleryItemModel): ScoreRecognitionStatus | undefined =>
  recognitionBoxes(item).find(isBuckBox)?.scoreRecognitionStatus

export const hasWhiteTailBuckTag = (item: GalleryItemModel): boolean =>
  item.imageTags.some(({ name }) => name === scoredTag)
