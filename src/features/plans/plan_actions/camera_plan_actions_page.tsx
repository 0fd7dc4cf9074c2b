import { useDisposable, useOnPageOpen } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import type { CameraPlanActionsPageArgs, PlanPurchasePageResult } from '../plans_routes'
import { CameraPlanActionsBloc } from './camera_plan_actions_bloc'

/**
 * Opens dialogs and other pages. It has no content of its own, so the previous page stays visible behind the dialogs.
 */
export default function CameraPlanActionsPage({
  argument,
  close,
}: PageProps<CameraPlanActionsPageArgs, PlanPurchasePageResult>) {
  const bloc = useDisposable(CameraPlanActionsBloc.make(argument, close))
  useOnPageOpen(() => void bloc.begin())
  return null
}
