import type { PredictionRating } from '../../cloud/operations/forecast'
import text from '../../theme/text.module.css'
import { forecastTexts as texts } from './forecast_texts'
import styles from './rating_pill.module.css'

/** How much deer move, in a word on its colour. */
export function RatingPill({ rating }: { readonly rating: PredictionRating | undefined }) {
  return (
    <span className={`${styles.pill} ${text.labelLarge}`} data-rating={rating}>
      {rating ? texts.ratings[rating] : '–'}
    </span>
  )
}
