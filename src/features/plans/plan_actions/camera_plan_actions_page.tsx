import { useEffect } from 'react'
import { useDisposable } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import type { CameraPlanActionsPageArgs, PurchaseResult } from '../plans_routes'
import { CameraPlanActionsBloc } from './camera_plan_actions_bloc'

/** Only opens dialogs: the page below stays visible. */
export default function CameraPlanActionsPage({
  argument,
  close,
}: PageProps<CameraPlanActionsPageArgs, PurchaseResult>) {
  const bloc = useDisposable(get => new CameraPlanActionsBloc(get, argument, close))
  useEffect(() => bloc.begin(), [bloc])
  return null
}
