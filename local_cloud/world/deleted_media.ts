import { dayMs } from './clock'
import { createMedia, type Media, type MediaOptions } from './media'

/** Creates the content of the trash: mostly photos without animals. */
export function deletedMedia(order: MediaOptions): Media[] {
  const count = Math.round(Math.sqrt(order.count))
  const candidates = createMedia({ ...order, count: count * 3 }).filter(({ takenAt }) => takenAt < order.now - dayMs)
  const hasNoAnimals = ({ scene }: Media) => scene.subjects.length === 0
  return [...candidates.filter(hasNoAnimals), ...candidates.filter(item => !hasNoAnimals(item))]
    .slice(0, count)
    .map(item => ({ ...item, isTrashed: true, isFavorite: false }))
}
