import { defineTexts, pluralizeWithCount } from '../../../kernel/texts'

export const mapObjectsFilterTexts = defineTexts({
  title: 'On the map',
  more: 'More',
  selectAll: 'Select all',
  selectNone: 'Select none',
  byDate: 'Only added on certain days',
  from: 'From',
  to: 'Until',
  wrongDates: 'The first day comes after the last. Until that’s changed, the map shows all days.',
  chosenOf: (chosen: number, all: number) => `${chosen} of ${pluralizeWithCount(all, 'kind', 'kinds')}`,
  showKinds: (group: string) => `Kinds of ${group.toLowerCase()}`,
  /** Names of the category groups, by the server's category IDs. */
  groups: {
    Harvests: 'Harvests',
    Sightings: 'Sightings',
    PropertyAttributes: 'Property',
    Weather: 'Weather',
    TrailCams: 'Trail cameras',
    Stands: 'Stands',
    Turkey: 'Turkey signs',
    Other: 'Food and more',
    MapTools_Line: 'Lines',
    MapTools_Area: 'Areas',
  },
  failed: 'The kinds didn’t load',
  viewAll: 'Show as a list',

  listTitle: 'Your markers',
  listFailed: 'The list didn’t load',
  tabs: { marker: 'Markers', line: 'Lines', area: 'Areas' },
  hidden: {
    title: 'Nothing matches the filter',
    message: 'Change it to see the others.',
    label: 'Change the filter',
  },
  none: {
    marker: { title: 'No markers here', message: 'Mark a stand, a sighting or a gate.', label: 'Mark a spot' },
    line: { title: 'No lines here', message: 'Draw a fence, a road or a trail.', label: 'Draw a line' },
    area: { title: 'No areas here', message: 'Draw a food plot, a boundary or a pond.', label: 'Draw an area' },
  },
})
