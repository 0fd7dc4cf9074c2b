import { useDisposable, useOnPageOpen } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import type { PromoCodeFlowPageArgs } from '../plans_routes'
import { PromoCodeFlowBloc } from './promo_code_flow_bloc'

/**
 * Opens dialogs and other pages. It has no content of its own, so the previous page stays visible behind the dialogs.
 */
export default function PromoCodeFlowPage({ argument, close }: PageProps<PromoCodeFlowPageArgs>) {
  const bloc = useDisposable(PromoCodeFlowBloc.make(argument, close))
  useOnPageOpen(() => bloc.begin())
  return null
}
