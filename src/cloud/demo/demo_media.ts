/*
 * Turns a short list of photos and videos into the full gallery records that the demo serves.
 * While the module loads, galleryItem joins each entry of items with the record of its camera, the
 * file URLs, and the tags and animals taken from findings. The newest media per camera are then
 * picked from the finished records, while the time of the newest one comes straight from items.
 * That time serves as the reference point when dates are shifted to today. Since all this runs at
 * load time, the raw tables must stay above the constants derived from them.
 */
import { firstDemoCamera, secondDemoCamera } from './demo_devices'

// Photos and videos of the demo's cameras. The files are in `public/assets/demo/`.

const folder = 'assets/demo/'

/**
 * The keys are only used inside this module. Item.camera is typed by them, so an entry with an
 * unknown camera doesn't compile.
 */
const cameras = { southLevy: firstDemoCamera, quarrowCam: secondDemoCamera }

/**
 * Fields that galleryItem doesn't take out by name are copied to the gallery record unchanged, so
 * a field added here also shows up in the responses.
 */
interface Item {
  readonly imageGuid: string
  readonly camera: keyof typeof cameras
  readonly type: 'CameraVideo' | 'CameraPhoto' | 'Panoramic360' | 'Panoramic180'
  readonly createdDateTime: string
  readonly temperature: number | null
  readonly moonPhase: string
  readonly isFavorite?: boolean
  /**
   * File names without the folder. The first one provides the main image URL, the file name and
   * the extension, and a panorama lists several images. Names should contain a single dot, since
   * only the parts around the first one are used.
   */
  readonly files: readonly string[]
  /** Preview image of a video. */
  readonly poster?: string
  /**
   * Its presence also marks the photo as grayscale and as taken on demand.
   */
  readonly colorized?: string
  readonly pirZone?: number
}

/**
 * These GUIDs have names because items and findings must refer to the same photos.
 */
const doeGuid = 'ad96ca4b-d035-4496-b227-21c5c4ff188c'
const buckGuid = 'ce21b81c-b426-41ed-bad4-6c18362f08e4'
const hogsGuid = '9ba9d141-0757-4f38-ad44-993b43fa5992'
const doesGuid = '7cae96bf-3d29-41d3-9c28-9858447d7b10'

/**
 * The first entry of each camera must be its newest, because latestDemoMediaPerCamera takes the
 * first match instead of comparing dates. The list as a whole isn't strictly sorted: the buck of
 * 15:09 comes before panoramas of 16:02.
 */
const items: readonly Item[] = [
  {
    imageGuid: 'c9a9af6d-4c85-4aaa-a54a-c278cf6dd720',
    camera: 'southLevy',
    type: 'CameraVideo',
    createdDateTime: '2022-12-31T18:22:00.159-06:00',
    temperature: 68.7,
    moonPhase: 'WaxingGibbous',
    files: ['doe_with_fawn.mp4'],
    poster: 'doe_with_fawn.jpg',
  },
  {
    imageGuid: '8a4df16b-d760-4a78-bb49-8267b3794ca8',
    camera: 'southLevy',
    type: 'CameraVideo',
    createdDateTime: '2022-12-31T18:19:57.159-06:00',
    temperature: 68.7,
    moonPhase: 'WaxingGibbous',
    files: ['buck_passing.mp4'],
    poster: 'buck_passing.jpg',
  },
  {
    imageGuid: doeGuid,
    camera: 'quarrowCam',
    type: 'CameraPhoto',
    createdDateTime: '2020-12-12T16:02:00.159-06:00',
    temperature: 52.7,
    moonPhase: 'NewMoon',
    isFavorite: true,
    files: ['doe.jpg'],
  },
  {
    imageGuid: buckGuid,
    camera: 'quarrowCam',
    type: 'CameraPhoto',
    createdDateTime: '2020-12-12T15:09:00.159-06:00',
    temperature: 54.7,
    moonPhase: 'NewMoon',
    files: ['buck.jpg'],
  },
  {
    imageGuid: 'photo360',
    camera: 'quarrowCam',
    type: 'Panoramic360',
    createdDateTime: '2020-12-12T16:02:00.159-06:00',
    temperature: 52.7,
    moonPhase: 'NewMoon',
    isFavorite: true,
    files: ['p1-1.jpg', 'p2-1.jpg', 'p3-1.jpg', 'p4-1.jpg', 'p5-1.jpg', 'p6-1.jpg'],
  },
  {
    imageGuid: 'photo180_2',
    camera: 'quarrowCam',
    type: 'Panoramic180',
    createdDateTime: '2020-12-12T16:02:00.159-06:00',
    temperature: 52.7,
    moonPhase: 'NewMoon',
    isFavorite: true,
    files: ['p5-1.jpg', 'p6-1.jpg', 'p1-1.jpg'],
    pirZone: 6,
  },
  {
    imageGuid: hogsGuid,
    camera: 'quarrowCam',
    type: 'CameraPhoto',
    createdDateTime: '2020-12-11T23:27:00.159-06:00',
    temperature: 49.3,
    moonPhase: 'WaningCrescent',
    files: ['hogs.jpg'],
    colorized: 'hogs_colorized.jpeg',
  },
  {
    // This photo has a wrong date, since the clock of the camera was wrong at the time.
    imageGuid: doesGuid,
    camera: 'quarrowCam',
    type: 'CameraPhoto',
    createdDateTime: '2000-12-11T12:07:11.159-06:00',
    temperature: null,
    moonPhase: 'FullMoon',
    isFavorite: true,
    files: ['does.jpg'],
    colorized: 'does_colorized.jpeg',
  },
]

/** Left, top, right and bottom of a box, in pixels of the photo. */
type Coordinates = readonly [number, number, number, number]

/**
 * One entry per animal, so a photo with two animals occurs twice. The user tags are made from the
 * same entries, which keeps tag IDs and names equal in both.
 */
const findings: readonly { imageGuid: string; tagId: number; name: string; coordinates: Coordinates }[] = [
  { imageGuid: doesGuid, tagId: 1105, name: 'White Tail Doe', coordinates: [1091, 537, 1501, 810] },
  { imageGuid: doesGuid, tagId: 1106, name: 'White Tail Doe', coordinates: [405, 445, 829, 880] },
  { imageGuid: hogsGuid, tagId: 1107, name: 'Hog', coordinates: [380, 586, 925, 891] },
  { imageGuid: hogsGuid, tagId: 1108, name: 'Hog', coordinates: [1087, 568, 1592, 842] },
  { imageGuid: buckGuid, tagId: 1110, name: 'White Tail Buck', coordinates: [724, 261, 1296, 880] },
  { imageGuid: doeGuid, tagId: 1111, name: 'White Tail Doe', coordinates: [630, 445, 1073, 875] },
]

/**
 * Must be initialized before demoMedia, because galleryItem reads it.
 */
export const demoUserTags = findings.map(({ imageGuid, tagId, name }) => ({ imageGuid, tagId, name }))

/** Returns the recognized animals by the GUID of their photo. Photos without recognized animals are left out. */
export function getDemoRecognizedAnimals(imageGuids: readonly string[]) {
  // Unknown GUIDs simply match nothing.
  const requested = findings.filter(finding => imageGuids.includes(finding.imageGuid))
  // A photo with two animals yields two pairs with the same key and equal lists, which fromEntries
  // merges into one. For the hogs, both pairs hold both boxes, so the result has one key with two
  // animals.
  return Object.fromEntries(
    requested.map(({ imageGuid }) => [
      imageGuid,
      requested
        .filter(finding => finding.imageGuid === imageGuid)
        .map(({ coordinates, ...tag }) => ({ coordinates, tag, scoreRecognitionStatus: 'NotApplicable' })),
    ]),
  )
}

/**
 * Runs galleryItem while the module loads. The function itself is hoisted, but the constants it
 * reads are not: above demoUserTags, this line would throw a ReferenceError.
 */
export const demoMedia = items.map(galleryItem)

/**
 * The fields named here are taken out of the rest, so the short forms don't leak into the record.
 * isFavorite is put back with false as its default.
 */
function galleryItem({ camera, files, poster, colorized, isFavorite = false, ...item }: Item) {
  const device = cameras[camera]
  const imageUrls = files.map(file => folder + file)
  // A video shows its poster as the thumbnail. Photos and panoramas have none and use their full
  // images.
  const thumbnailUrls = poster ? [folder + poster] : imageUrls
  // An empty list makes colorizedImageUrl undefined, and JSON.stringify then leaves that field
  // out.
  const colorizedImageUrls = colorized ? [folder + colorized] : []
  return {
    ...item,
    isFavorite,
    physicalDeviceIdentifier: device.physicalDeviceIdentifier,
    deviceId: device.deviceId,
    deviceName: device.name,
    device,
    imageUrl: imageUrls[0],
    imageUrls,
    thumbnailUrl: thumbnailUrls[0],
    thumbnailUrls,
    colorizedImageUrl: colorizedImageUrls[0],
    colorizedImageUrls,
    hqImageUrl: '',
    hqPhotoStatus: 'NotRequested',
    // The demo's night photos are those with a colorized version. They are also the only photos in the demo that were
    // taken on demand.
    isGrayscale: colorized !== undefined,
    isOnDemand: colorized !== undefined,
    filename: files[0]?.split('.')[0],
    fileExtension: files[0]?.split('.')[1],
    uploadedTime: item.createdDateTime,
    imageSource: 'Device',
    latitude: 32,
    longitude: -100,
    imageTags: demoUserTags.filter(tag => tag.imageGuid === item.imageGuid),
    animalRecognitionResults: getDemoRecognizedAnimals([item.imageGuid])[item.imageGuid] ?? [],
  }
}

/**
 * The timestamps carry their own offset, so the result doesn't depend on the device's time zone.
 * The photo with the wrong date is far older than the others and has no influence.
 */
export const latestDemoMediaTimeMs = Math.max(...items.map(({ createdDateTime }) => Date.parse(createdDateTime)))

/**
 * A camera without media adds an empty list, which flatMap drops, so there are no gaps in the
 * result.
 */
export const latestDemoMediaPerCamera = Object.values(cameras).flatMap(device => {
  const newest = demoMedia.find(item => item.deviceId === device.deviceId)
  // Changes a copy, so the record in demoMedia keeps its tags. The recognized animals stay in the
  // copy.
  return newest ? [{ ...newest, imageTags: [] }] : []
})

export const demoAnimalKinds = [
  ...['Deer', 'Hare', 'Squirrel', 'Armadillo', 'Turkey', 'Buck', 'White Tail Buck', 'Elk bull', 'White Tail Doe'],
  ...['Elk cow', 'Mule Deer Buck', 'Fox', 'Mule Deer Doe', 'Moose bull', 'Moose cow', 'Caribou', 'Bear Black'],
  ...['Bear Brown', 'Cougar', 'Ram', 'Pronghorn', 'Turkey Jake', 'Turkey Hen', 'Turkey Tom', 'Coyote', 'Hog'],
  ...['Axis Buck', 'Axis Doe', 'Sika Buck', 'Sika Doe', 'Fallow Doe', 'Wolf', 'Skunk', 'Possum', 'Raccoon'],
  ...['Porcupine', 'Gator', 'Human', 'ATV', 'Vehicle', 'Bird', 'Bear', 'Cattle'],
]
