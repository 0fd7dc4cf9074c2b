/*
 * Selects from a list of photos and videos those that a request asks for. The request becomes a
 * device test, which runs once per device, and a list of media tests, which holds only the
 * criteria that the request sets. An item stays if its device passed and all tests in the list
 * accept it. Dates and times of day of a photo are compared in the camera's local time, upload
 * dates without that conversion.
 */
import { minuteMs, wallClock } from './clock'
import { type Device, isOwnedBy } from './device'
import { type Media, uploadedAt } from './media'
import { moonPhases, weatherAt } from './media_json'
import type { User } from './user'

type Maybe<T> = T | null | undefined

/** The body of all requests for lists of media. */
export interface FilterRequest {
  readonly skipCount?: Maybe<number>
  readonly takeCount?: Maybe<number>
  readonly startDate?: Maybe<string>
  readonly endDate?: Maybe<string>
  readonly startTimeOfDay?: Maybe<string>
  readonly endTimeOfDay?: Maybe<string>
  readonly startUploadedDate?: Maybe<string>
  readonly endUploadedDate?: Maybe<string>
  readonly temperatureRangeFrom?: Maybe<number>
  readonly temperatureRangeTo?: Maybe<number>
  readonly windRangeFrom?: Maybe<number>
  readonly windRangeTo?: Maybe<number>
  readonly windDirectionRange?: Maybe<readonly { readonly from: number; readonly to: number }[]>
  readonly pressureRangeFrom?: Maybe<number>
  readonly pressureRangeTo?: Maybe<number>
  readonly pressureTendencies?: Maybe<readonly string[]>
  readonly moonPhase?: Maybe<readonly string[]>
  readonly tags?: Maybe<readonly string[]>
  readonly physicalDeviceIdentifier?: Maybe<readonly string[]>
  readonly cameraGroup?: Maybe<readonly string[]>
  readonly onlyFavorites?: Maybe<boolean>
  readonly onlyHqPhotos?: Maybe<boolean>
  readonly only4kHqPhotos?: Maybe<boolean>
  readonly onlyOnDemandPhotos?: Maybe<boolean>
  readonly onlyVideo?: Maybe<boolean>
  readonly sharedFilter?: Maybe<string>
  readonly exceptGuids?: Maybe<readonly string[]>
  readonly location?: Maybe<readonly (readonly number[])[]>
  readonly photosType?: Maybe<string>
  readonly imagesOrderField?: Maybe<string>
  readonly createdDateTime?: Maybe<string>
  readonly uploadedDateTime?: Maybe<string>
  readonly isTrashed?: Maybe<boolean>
}

type Test = (media: Media) => boolean

/**
 * Returns the media of these devices that match the filter, newest first. The request determines whether the time of
 * the photo or of its upload counts.
 */
export function filterMedia(
  media: readonly Media[],
  devices: readonly Device[],
  user: User,
  request: FilterRequest,
): Media[] {
  // Holds device objects instead of keys, so `media` must refer to the very objects in `devices`.
  // An equal copy of a device wouldn't match.
  const matchingDevices = new Set(devices.filter(deviceTest(user, request)))
  const tests = testsOf(request)
  const found = media.filter(item => matchingDevices.has(item.device) && tests.every(test => test(item)))
  // Only the order by upload is made here. Otherwise the order of `media` is kept, so the caller
  // has to pass it newest first. Sorting in place doesn't disturb `media`, because filter has made
  // a new array.
  return isByUpload(request) ? found.sort((one, other) => uploadedAt(other) - uploadedAt(one)) : found
}

export const isByUpload = ({ imagesOrderField }: FilterRequest) => imagesOrderField === 'UploadedTime'

function deviceTest(user: User, request: FilterRequest): (device: Device) => boolean {
  const { physicalDeviceIdentifier: keys, cameraGroup, sharedFilter, location } = request
  const inGroups = user.groups.filter(({ name }) => cameraGroup?.includes(name)).flatMap(({ devices }) => devices)
  // Keys and groups add up: a device passes if the request names it directly or through one of its
  // groups. If this set is empty, it restricts nothing.
  const named = new Set([...(keys ?? []), ...inGroups])
  return device => {
    if (named.size > 0 && !named.has(device.key)) return false
    if (sharedFilter === 'MyCameras' && !isOwnedBy(device, user)) return false
    if (sharedFilter === 'SharedCameras' && isOwnedBy(device, user)) return false
    // Coordinates must be exactly equal, latitude first, with no tolerance for nearby cameras.
    return (
      !location?.length ||
      location.some(([latitude, longitude]) => latitude === device.latitude && longitude === device.longitude)
    )
  }
}

function testsOf(request: FilterRequest): Test[] {
  const { moonPhase, tags, exceptGuids, windDirectionRange, pressureTendencies } = request
  const except = new Set(exceptGuids)
  // A falsy switch drops the criterion. An empty array is truthy, so an empty `moonPhase` matches
  // nothing, whereas `tags` and `exceptGuids` go by their size and are ignored when empty. The
  // trash test is always on: without `isTrashed`, only media outside the trash match.
  const tests: readonly (readonly [isOn: unknown, test: Test])[] = [
    [true, item => item.isTrashed === (request.isTrashed ?? false)],
    // The dates in requests are in the camera's local time, although they are written with the offset of UTC.
    [
      request.startDate || request.endDate,
      within(request.startDate, request.endDate, ({ takenAt, device }) => wallClock(takenAt, device.timezone)),
    ],
    [
      request.startUploadedDate || request.endUploadedDate,
      within(request.startUploadedDate, request.endUploadedDate, uploadedAt),
    ],
    [request.startTimeOfDay || request.endTimeOfDay, timeOfDay(request.startTimeOfDay, request.endTimeOfDay)],
    ...ranges(request),
    [windDirectionRange, ({ takenAt }) => isBetweenAny(weatherAt(takenAt).windDirection, windDirectionRange ?? [])],
    [pressureTendencies, ({ takenAt }) => pressureTendencies?.includes(weatherAt(takenAt).pressureTendency) ?? true],
    [moonPhase, ({ scene }) => moonPhase?.some(name => isSamePhase(name, moonPhases[scene.moonPhase])) ?? true],
    [tags?.length, item => item.tags.some(tag => tags?.includes(tag))],
    [request.photosType === 'Nothing', ({ scene }) => scene.subjects.length === 0],
    [request.onlyFavorites, item => item.isFavorite],
    [request.onlyHqPhotos || request.only4kHqPhotos, item => item.hqStatus === 'Completed'],
    [request.only4kHqPhotos, ({ device }) => device.model.typeName.includes('4K')],
    [request.onlyOnDemandPhotos, item => item.isOnDemand],
    [request.onlyVideo, ({ scene }) => scene.kind === 'video'],
    [except.size, ({ guid }) => !except.has(guid)],
  ]
  return tests.filter(([isOn]) => isOn).map(([, test]) => test)
}

function ranges(request: FilterRequest): (readonly [boolean, Test])[] {
  const range = (from: Maybe<number>, to: Maybe<number>, value: (media: Media) => number) => {
    const test: Test = media => value(media) >= (from ?? -Infinity) && value(media) <= (to ?? Infinity)
    // Checks the type instead of truthiness, because 0 is a valid limit: a temperature range from
    // 0 without an upper limit still has to exclude -5.
    return [typeof from === 'number' || typeof to === 'number', test] as const
  }
  return [
    range(request.temperatureRangeFrom, request.temperatureRangeTo, ({ scene }) => scene.temperatureF),
    range(request.windRangeFrom, request.windRangeTo, ({ takenAt }) => weatherAt(takenAt).wind),
    range(request.pressureRangeFrom, request.pressureRangeTo, ({ takenAt }) => weatherAt(takenAt).pressure),
  ]
}

function within(start: Maybe<string>, end: Maybe<string>, value: (media: Media) => number): Test {
  // A missing or empty date leaves its side open. Text that can't be parsed gives NaN, which fails
  // the comparison, so nothing matches.
  const from = start ? Date.parse(start) : -Infinity
  const to = end ? Date.parse(end) : Infinity
  return media => value(media) >= from && value(media) <= to
}

/** Matches a time of day. The range can include midnight. */
function timeOfDay(start: Maybe<string>, end: Maybe<string>): Test {
  // Converts to minutes after midnight: "22:30" becomes 22 * 60 + 30 = 1350.
  const minutes = (text: string) => {
    const [hour = 0, minute = 0] = text.split(':').map(Number)
    return hour * 60 + minute
  }
  const from = minutes(start ?? '0:0')
  const to = minutes(end ?? '23:59')
  return ({ takenAt, device }) => {
    // Rounding down to whole minutes keeps 23:59:30 at minute 1439, so that the default end of
    // 23:59 includes it.
    const at = Math.floor(wallClock(takenAt, device.timezone) / minuteMs) % 1440
    // A start after the end means that the range passes midnight. 22:00 to 06:00 is 1320 to 360:
    // 23:00 (1380) meets the first condition, 05:00 (300) the second, and noon (720) neither.
    return from <= to ? at >= from && at <= to : at >= from || at <= to
  }
}

/**
 * Both limits are inclusive. Unlike times of day, these ranges don't wrap around: 340 to 20
 * matches nothing, so a sector across north needs two ranges, such as 340 to 359 and 0 to 20.
 */
const isBetweenAny = (value: number, list: readonly { readonly from: number; readonly to: number }[]) =>
  list.some(({ from, to }) => value >= from && value <= to)

/** Compares names of moon phases: "newMoon" in requests is "NewMoon" in responses. */
const isSamePhase = (one: string, other: string | undefined) => one.toLowerCase() === other?.toLowerCase()
