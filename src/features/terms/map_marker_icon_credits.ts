/**
 * The entry in the list of software licenses for the drawings in the map's markers, with their authors and licenses.
 */
export const mapMarkerIconCredits = {
  name: 'Drawings in the map’s pins',
  version: '',
  identifier: 'CC BY 3.0 and others',
  text: `Most drawings are from game-icons.net, by Lorc, Delapouite, Skoll, Caro Asercion and other contributors, under the license CC BY 3.0 (https://creativecommons.org/licenses/by/3.0/). They were scaled, and some were cut or joined with others.

Others are from Material Design Icons (Apache License 2.0), Fluent Emoji (MIT License), Temaki and Maki (CC0).`,
}
