import { dayMs } from './clock'
import { type Media, type Order, takeMedia } from './media'

/** What the user has thrown away lately: mostly pictures on which nothing is to be seen. */
export function deletedMedia(order: Order): Media[] {
  const count = Math.round(Math.sqrt(order.count))
  const taken = takeMedia({ ...order, count: count * 3 }).filter(({ takenAt }) => takenAt < order.now - dayMs)
  const isDull = ({ scene }: Media) => scene.subjects.length === 0
  return [...taken.filter(isDull), ...taken.filter(item => !isDull(item))]
    .slice(0, count)
    .map(item => ({ ...item, isTrashed: true, isFavorite: false }))
}
