import { forUsers, ok, ownState, Refusal, type UserCall } from '../family'
import { seeded } from '../pictures/random'
import type { Media } from '../world/media'
import { requireRight } from './devices'
import { mediaOf } from './gallery'

const service = '/api/v1/buckscoring-service'

/** Photos that were scored by an older algorithm, so the user can have them scored again. */
const outdatedScores = ownState(() => new Set<string>())

function photoOf(call: UserCall): Media {
  const item = mediaOf(call)
  if (Number(call.values.owner) !== item.device.owner.id) throw new Refusal(403, 'Forbidden')
  return item
}

/**
 * Starts to score the antlers of the buck in a photo, which takes some time. Photos of several bucks can't be scored.
 */
function estimate(call: UserCall) {
  const item = photoOf(call)
  requireRight(call, item.device)
  const bucks = item.scene.subjects.filter(({ animal }) => animal === 'whiteTailBuck').flatMap(({ each }) => each)
  if (item.type !== 'CameraPhoto' || bucks.length === 0) throw new Refusal(400, 'BuckScoringNotApplicable')
  if (bucks.length > 1) throw new Refusal(400, 'BuckScoringSingleBuckRequired')
  const isFirst = item.buckScoring !== 'Completed'
  item.buckScoring = 'InProgress'
  call.cloud.later(() => {
    item.buckScoring = 'Completed'
    if (isFirst && item.takenAt % 4 === 0) outdatedScores(call).add(item.guid)
    else outdatedScores(call).delete(item.guid)
  }, 3)
  return ok({ status: 'InProgress', message: null })
}

const eighth = (inches: number) => Math.round(inches * 8) / 8

/** Returns plausible measurements in inches, always the same ones for a photo. */
function measure({ guid }: Media) {
  const random = seeded(`${guid} antlers`)
  const size = 0.75 + random() * 0.5
  const vary = (inches: number) => eighth(inches * size * (0.94 + random() * 0.12))
  const side = () => ({
    beam: vary(21.5),
    points: { g1: vary(5), g2: vary(9.5), g3: vary(8), g4: vary(4) },
    mass: { h1: vary(4.5), h2: vary(4), h3: vary(4), h4: vary(3.5) },
  })
  const [left, right] = [side(), side()]
  const lengths = ({ beam, points, mass }: typeof left) => [beam, ...Object.values(points), ...Object.values(mass)]
  const spread = vary(17)
  const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)
  const gross = spread + sum(lengths(left)) + sum(lengths(right))
  const difference = sum(lengths(left).map((length, index) => Math.abs(length - (lengths(right)[index] ?? 0))))
  return {
    confidence: Math.round((0.42 + random() * 0.55) * 1000) / 1000,
    score_class: gross > 170 ? 'Trophy' : gross > 140 ? 'Mature' : 'Young',
    age_estimate: Math.round((1.5 + size * 3) * 10) / 10,
    net_estimate: gross - difference,
    gross_estimate: gross,
    inside_spread: spread,
    main_beam_left: left.beam,
    main_beam_right: right.beam,
    g_points_left: left.points,
    g_points_right: right.points,
    mass_left: left.mass,
    mass_right: right.mass,
  }
}

/** Scores the antlers of bucks in photos. */
export default forUsers({
  [`POST ${service}/estimate/:guid/:device/:owner`]: estimate,
  [`GET ${service}/:guid/:device/:owner/status`]: call => ok({ status: photoOf(call).buckScoring ?? 'NotStarted' }),
  [`GET ${service}/:guid/:device/:owner/score`]: call => {
    const item = photoOf(call)
    if (item.buckScoring !== 'Completed') throw new Refusal(404, 'BuckScoreNotFound')
    return ok({ status: 'Completed', result: measure(item), canReScore: outdatedScores(call).has(item.guid) })
  },
})
