import type { PredictionRating } from '../../cloud/api_calls/deer_activity_forecast'
import text from '../../theme/text.module.css'
import styles from './deer_movement_rating_pill.module.css'
import { forecastTexts as texts } from './forecast_texts'

/** Shows a rating of deer movement as a word on a colored background. */
export function DeerMovementRatingPill({ rating }: { readonly rating: PredictionRating | undefined }) {
  return (
    <span className={`${styles.pill} ${text.labelLarge}`} data-rating={rating}>
      {rating ? texts.ratings[rating] : '–'}
    </span>
  )
}
