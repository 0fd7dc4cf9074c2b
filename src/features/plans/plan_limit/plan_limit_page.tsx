/*
 * Creates a bloc for the page and starts it from an effect.
 */
import { useEffect } from 'react'
import { useDisposable } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import type { PlanLimitPageArgs, PlanLimitResult } from '../plans_routes'
import { PlanLimitBloc } from './plan_limit_bloc'

/** Only opens dialogs: the page below stays visible. */
export default function PlanLimitPage({ argument, close }: PageProps<PlanLimitPageArgs, PlanLimitResult>) {
  const bloc = useDisposable(get => new PlanLimitBloc(get, argument, close))
  // React takes the return value of `begin` as the effect's cleanup, so it must be undefined or a
  // function.
  useEffect(() => bloc.begin(), [bloc])
  return null
}
