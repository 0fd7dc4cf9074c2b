/*
 * Turns the user's actions on markers and in the marker form into analytics events. The form
 * functions read the form's state at the moment of the call, pick an event name and attach the
 * kind of marker from the current draft. Two others start from a marker instead and take its kind
 * from the stored category. Nothing is kept between calls, so a caller has to track before or
 * after a change to the form, depending on which state the event should show.
 */
import type { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import type { MarkerModel } from '../../../models/map_objects/marker_model'
import { parseMarkerKind } from '../../../models/map_objects/marker_types'
import type { MarkerFormBloc, MarkerPlacementMethod } from './marker_form_bloc'
import { getMarkerKindName, mapObjectTexts as texts } from './objects_texts'

/**
 * Names of the analytics events for each step in the marker form. For a new marker, the name depends on how the user
 * has chosen its location. `edit` is the name for saved markers.
 */
const steps = {
  cancelled: {
    mylocation: 'Map Marker_Create_My Location_Cancel',
    coordinate: 'Map Marker_Create_Coordinates_Cancel',
    map: 'Map Marker_Create_Tap_Cancel',
    edit: 'Map Marker_Edit_Cancel',
  },
  discarded: {
    mylocation: 'Map Marker_Create_My Location_Cancel_Yes',
    coordinate: 'Map Marker_Create_Coordinates_Cancel_Yes',
    map: 'Map Marker_Create_Tap_Cancel_Yes',
    edit: 'Map Marker_Edit_Cancel_Yes',
  },
  kept: {
    mylocation: 'Map Marker_Create_My Location_Cancel_No',
    coordinate: 'Map Marker_Create_Coordinates_Cancel_No',
    map: 'Map Marker_Create_Tap_Cancel_No',
    edit: 'Map Marker_Edit_Cancel_No',
  },
  category: {
    mylocation: 'Map Marker_Create_My Location_Category',
    coordinate: 'Map Marker_Create_Coordinates_Category',
    map: 'Map Marker_Create_Tap_Category',
    edit: 'Map Marker_Create_Tap_Category',
  },
  subcategory: {
    mylocation: 'Map Marker_Create_My Location_Category_Subcategory',
    coordinate: 'Map Marker_Create_Coordinates_Category_Subcategory',
    map: 'Map Marker_Create_Tap_Category-Subcategory',
    edit: 'Map Marker_Create_Tap_Category-Subcategory',
  },
  advanced: {
    mylocation: 'Map Marker_Create_My Location_Advance',
    coordinate: 'Map Marker_Create_Coordinates_Advance',
    map: 'Map Marker_Create_Tap_Advance',
    edit: 'Map Marker_Edit_Advance',
  },
  copied: {
    mylocation: 'Map Marker_Create_My Location_Copy Coordinates',
    coordinate: 'Map Marker_Create_Coordinates_Copy Coordinates',
    map: 'Map Marker_Create_Tap_Copy Coordinates',
    edit: 'Map Marker_Edit_Copy Coordinates',
  },
  photos: {
    mylocation: 'Map Marker_Create_My Location_Advance_Photos',
    coordinate: 'Map Marker_Create_Coordinates_Advance_Photos',
    map: 'Map Marker_Create_Tap_Advance_Photos',
    edit: 'Map_Marker_Edit_Advance_Photos',
  },
  photosAdded: {
    mylocation: 'Map Marker_Create_My Location_Advance_Photos_Add',
    coordinate: 'Map Marker_Create_Coordinates_Advance_Photos_Add',
    map: 'Map Marker_Create_Tap_Advance_Photos_Add',
    edit: 'Map_Marker_Edit_Advance_Photos_Add',
  },
  photoRemoved: {
    mylocation: 'Map Marker_Create_My Location_Advance_Photos_Delete',
    coordinate: 'Map Marker_Create_Coordinates_Advance_Photos_Delete',
    map: 'Map Marker_Create_Tap_Advance_Photo_Remove',
    edit: 'Map_Marker_Edit_Advance_Photos_Delete_Yes',
  },
  color: {
    mylocation: 'Map Marker_Create_My Location_Color',
    coordinate: 'Map Marker_Create_Coordinates_Color',
    map: 'Map Marker_Create_Tap_Color',
    edit: 'Map Marker_Edit_Color',
  },
  colorSaved: {
    mylocation: 'Map Marker_Create_My Location_Color_Save',
    coordinate: 'Map Marker_Create_Coordinates_Color_Save',
    map: 'Map Marker_Create_Tap_Color_Save',
    edit: 'Map Marker_Edit_Color_Save',
  },
  colorKept: {
    mylocation: 'Map Marker_Create_My Location_Color_Cancel',
    coordinate: 'Map Marker_Create_Coordinates_Color_Cancel',
    map: 'Map Marker_Create_Tap_Color_Cancel',
    edit: 'Map Marker_Edit_Color_Cancel',
  },
} as const satisfies Readonly<Record<string, Readonly<Record<MarkerPlacementMethod | 'edit', string>>>>

/** Names of the analytics events for choosing the location of a new marker, and for moving a saved one. */
const placedEvents = {
  new: {
    mylocation: 'Map Marker_Create_My Location',
    coordinate: 'Map Marker_Create_Coordinates',
    map: 'Map Marker_Create_Tap',
  },
  saved: {
    mylocation: 'Map Marker_Edit_Location_Map_My Location',
    coordinate: 'Map Marker_Edit_Location_Map_Coordinates',
    map: 'Map Marker_Edit_Location_Tap on Map',
  },
} as const satisfies Readonly<Record<string, Readonly<Record<MarkerPlacementMethod, string>>>>

/**
 * Separate from `steps`, because here the caller's `isNew` decides between a new marker and
 * `edit`, not the form's state. The spelling varies between `Map Marker_` and `Map_Marker_`; a
 * name that is changed counts as a different event from then on.
 */
const savedEvents = {
  mylocation: 'Map Marker_Create_My Location_Save',
  coordinate: 'Map Marker_Create_Coordinates_Save',
  map: 'Map Marker_Create_Tap_Save',
  edit: 'Map_Marker_Edit_Save',
} as const satisfies Readonly<Record<MarkerPlacementMethod | 'edit', string>>

type Analytics = Pick<AnalyticsUseCase, 'track'>
type Details = Readonly<Record<string, string | number>>

/**
 * Tracks one step in the form. `step` is limited to the keys of `steps`, so a new step needs its
 * four names there first.
 */
export function trackMarkerFormAnalyticsEvent(
  analytics: Analytics,
  form: Pick<MarkerFormBloc, 'state' | 'source'>,
  step: keyof typeof steps,
  details: Details = {},
): void {
  // A saved marker wins over the source: `cancelled` with the source `coordinate` gives `Map
  // Marker_Create_Coordinates_Cancel` for a new marker, but `Map Marker_Edit_Cancel` for a saved
  // one. A new marker without a source counts as placed by a tap on the map.
  const event = steps[step][form.state.value.savedMarker ? 'edit' : (form.source ?? 'map')]
  // The caller's details come last, so they replace `Category` or `SubCategory` if they use the
  // same key.
  analytics.track(event, { ...formDetails(form), ...details })
}

/**
 * Unlike the steps of the form, placing keeps the source apart for saved markers too: one that is
 * moved by `coordinate` gives `Map Marker_Edit_Location_Map_Coordinates`. The form must have its
 * new source before this is called.
 */
export function trackMarkerPlaced(analytics: Analytics, form: Pick<MarkerFormBloc, 'state' | 'source'>): void {
  const events = placedEvents[form.state.value.savedMarker ? 'saved' : 'new']
  analytics.track(events[form.source ?? 'map'], formDetails(form))
}

/** Tracks that a marker was saved. Determine `isNew` before saving: afterwards, the form's marker is no longer new. */
export function trackMarkerSaved(
  analytics: Analytics,
  form: Pick<MarkerFormBloc, 'state' | 'source'>,
  isNew: boolean,
): void {
  analytics.track(savedEvents[isNew ? (form.source ?? 'map') : 'edit'], formDetails(form))
}

/** Tracks that the user has saved a copy of another user's marker. */
export function trackSharedMarkerCopied(analytics: Analytics, { category }: MarkerModel): void {
  const { type, subtype } = parseMarkerKind(category)
  // A copy has no form and so no source. It is sent under the same name as a new marker that was
  // placed by a tap.
  analytics.track(savedEvents.map, { Category: texts.types[type], SubCategory: subtype })
}

/**
 * Describes the draft, not the saved marker, so a kind that the user has just chosen counts before
 * it is saved. `SubCategory` is the raw subtype and is empty until one is chosen.
 */
function formDetails({ state }: Pick<MarkerFormBloc, 'state'>): Details {
  const { type, subtype } = state.value.draft
  return { Category: texts.types[type], SubCategory: subtype }
}

/**
 * Sends an analytics event about a single field, if the form edits a saved marker. There are no such events for new
 * markers.
 */
export function trackMarkerFieldAnalyticsEvent(
  analytics: Analytics,
  form: Pick<MarkerFormBloc, 'state'>,
  event: string,
  details: Details = {},
): void {
  if (!form.state.value.savedMarker) return
  // `event` is only the end of the name: `Weight` becomes `Map_Marker_Edit_Advance_Weight`.
  analytics.track(`Map_Marker_Edit_Advance_${event}`, { ...formDetails(form), ...details })
}

/**
 * Here `event` is the complete name, sent as it is. `SubCategory` is the name from
 * `getMarkerKindName`, whereas the events of the form send the raw subtype, so the two don't
 * compare directly.
 */
export function trackMarkerAnalyticsEvent(analytics: Analytics, event: string, marker: MarkerModel): void {
  const { type, subtype } = parseMarkerKind(marker.category)
  analytics.track(event, { Category: texts.types[type], SubCategory: getMarkerKindName(subtype) })
}
