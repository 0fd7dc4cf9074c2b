import { defineTexts } from '../../../kernel/texts'

export const buckScoreTexts = defineTexts({
  getScore: 'Get buck score',
  analyzing: 'Measuring antlers',
  viewScore: 'View buck score',
  updateAvailable: 'Update available',

  title: 'Buck score',
  confident: (percent: number) => `${percent}% sure`,
  menu: 'More',
  recalculateScore: 'Measure again',
  recalculate: 'Measure again',
  recalcBannerText: 'Measure again for a better score.',
  recalculating: 'Measuring again',
  recalculatedSuccess: 'The score is up to date.',
  grossScore: 'Gross score',
  netLabel: 'Net',
  insideSpread: 'Inside spread',
  estAge: 'Estimated age',
  yearsUnit: 'years',
  mainBeamLeft: 'Left main beam',
  mainBeamRight: 'Right main beam',
  gPoints: 'Points',
  massCircumferences: 'Mass circumferences',
  left: 'Left',
  right: 'Right',
  sheetFooter: 'All lengths are in inches, estimated from the photo. An official score is measured on the antlers.',

  disclaimerTitle: 'An estimate from a photo',
  disclaimerBody:
    'The score is worked out from one photo. Angle, distance and light change it, so don’t rely on it for records.',
  dontShowAgain: 'Don’t show this again',
  ok: 'OK',
  singleBuckErrorTitle: 'One buck at a time',
  singleBuckErrorBody: 'Antlers can be measured only in photos with a single buck.',
  lowConfidenceTitle: 'A rough estimate',
  lowConfidenceBody: 'The antlers are hard to see in this photo, so the score may be far off.',
})
