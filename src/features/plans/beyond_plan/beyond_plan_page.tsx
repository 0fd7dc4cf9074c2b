import { useEffect } from 'react'
import { useOwn } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import type { BeyondPlanPageArgs, BeyondPlanResult } from '../plans_routes'
import { BeyondPlanBloc } from './beyond_plan_bloc'

/** Only opens dialogs: the page below stays visible. */
export default function BeyondPlanPage({ argument, close }: PageProps<BeyondPlanPageArgs, BeyondPlanResult>) {
  const bloc = useOwn(get => new BeyondPlanBloc(get, argument, close))
  useEffect(() => bloc.begin(), [bloc])
  return null
}
