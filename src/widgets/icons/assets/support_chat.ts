export {
  Annoyed as RatingFaceUnamused,
  CheckCheck as CheckStatusDone,
  CircleExclamationPoint as CheckStatusFail,
  Clock as CheckStatusPending,
  Frown as RatingFaceAnguished,
  Laugh as RatingFaceLaugh,
  Meh as RatingFaceExpressionless,
  SmilePlus as RatingFaceSmileHearts,
} from 'lucide-react'
