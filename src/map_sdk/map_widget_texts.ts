import { defineTexts } from '../kernel/texts'

export const mapWidgetTexts = defineTexts({
  drawing: 'Drawn map, moved by the arrow keys',
  loading: 'The map is loading…',
  simple: 'The full map didn’t load. It’ll show up as soon as it can be reached.',
  failed: 'That map didn’t load. It’ll show up as soon as it can be reached.',
  starting: 'The map is still loading…',
  missing: 'Not everything has loaded yet. The app keeps trying.',
  impossible: 'This phone can’t draw maps. An update of its browser may help.',
  north: 'Turn the map north',
})
