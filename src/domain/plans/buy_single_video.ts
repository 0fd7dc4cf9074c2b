import type { ApiCall } from '../../cloud/api_call'
import { defineTexts } from '../../kernel/texts'
import type { SingleVideo } from './purchase_order'
import type { PurchaseProcessor, UnsentReason } from './purchases'

const texts = defineTexts({
  videoFrom: (camera: string) => `The video from ${camera}`,
  hdVideoFrom: (camera: string) => `The HD video from ${camera}`,
})

/**
 * Sends a request that charges the user for a video if the plan has none left. `unclear`: the video may have been
 * ordered. Rejects if the server refuses the request, or if the user signs out.
 */
export async function buySingleVideo(
  purchases: Pick<PurchaseProcessor, 'pay'>,
  camera: { readonly id: string; readonly name: string },
  video: SingleVideo,
  apiCall: ApiCall<unknown>,
): Promise<'ordered' | 'notOrdered' | 'unclear' | UnsentReason> {
  const name = texts[video.item ? 'hdVideoFrom' : 'videoFrom'](camera.name)
  const result = await purchases.pay({ devices: [camera.id], video }, name, apiCall)
  switch (result.outcome) {
    case 'refused':
      throw result.refusal
    case 'paid':
    case 'paidMore':
      return 'ordered'
    case 'notPaid':
      return 'notOrdered'
    case 'untraceable':
      return 'unclear'
    default:
      return result.outcome
  }
}
