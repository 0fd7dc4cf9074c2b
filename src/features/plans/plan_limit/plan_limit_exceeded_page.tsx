import { useDisposable, useOnPageOpen } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import type { PlanLimitExceededPageArgs, PlanLimitExceededPageResult } from '../plans_routes'
import { PlanLimitExceededBloc } from './plan_limit_exceeded_bloc'

/**
 * Opens dialogs and other pages. It has no content of its own, so the previous page stays visible behind the dialogs.
 */
export default function PlanLimitExceededPage({
  argument,
  close,
}: PageProps<PlanLimitExceededPageArgs, PlanLimitExceededPageResult>) {
  const bloc = useDisposable(PlanLimitExceededBloc.make(argument, close))
  useOnPageOpen(() => void bloc.begin())
  return null
}
