/*
 * Builds picture records straight from the album's shots, with file names derived from the shot
 * names and a size of 0 bytes.
 */
import { clips, panorama, photos, type Shot } from '../pictures/album'
import type { Animal, Daylight, Picture } from '../pictures/manifest'

/** Until the album is developed: its pictures without files. */
export function standInPictures(): Picture[] {
  const record = (shot: Shot) => {
    // An animal that appears twice in the cast becomes one subject, still with a count of 1.
    const animals = [...new Set(shot.cast.map(({ animal }) => animal))]
    const box = { x: 0.4, y: 0.4, width: 0.2, height: 0.3 }
    const subject = (animal: Animal) => ({ animal, count: 1, box, each: [box] })
    const light: Daylight = shot.mood === 'infrared' ? 'infrared' : 'day'
    const { name, site, season, clock, temperatureF, moonPhase } = shot
    return {
      name,
      site,
      season,
      light,
      clock,
      temperatureF,
      moonPhase,
      subjects: animals.map(subject),
      file: `${name}.jpg`,
      thumb: `${name}_thumb.jpg`,
      bytes: 0,
    }
  }
  // In the panorama parts, `name` has to follow the spread to replace the shot's own name. `file`
  // and `thumb` still come from the shot, so the six parts share them.
  return [
    ...photos.map(shot => ({ ...record(shot), kind: 'photo' as const })),
    ...clips.map(clip => ({
      ...record(clip),
      kind: 'video' as const,
      poster: `${clip.name}_poster.jpg`,
      seconds: clip.seconds,
    })),
    ...[1, 2, 3, 4, 5, 6].map(part => ({
      ...record(panorama),
      name: `panorama_${part}`,
      kind: 'panorama part' as const,
    })),
  ]
}
