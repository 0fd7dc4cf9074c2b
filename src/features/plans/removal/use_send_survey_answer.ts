import { type OffboardingSurveyModel, sendCustomerMetrics } from '../../../cloud/api_calls/customer_metrics'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AppLogger } from '../../../diagnostics/app_logger'
import { TokenStorageUseCase } from '../../../domain/session/token_storage_use_case'
import { useDependency } from '../../../kernel/page_context'

/** Returns a function that sends the user's reason for removing or pausing a device. The function never rejects. */
export function useSendSurveyAnswer() {
  const cloud = useDependency(CloudProvider)
  const tokens = useDependency(TokenStorageUseCase)
  return async (answer: Omit<OffboardingSurveyModel, 'userId'>): Promise<void> => {
    try {
      const userId = await tokens.getStoredUserId()
      if (userId !== undefined) await cloud.send(sendCustomerMetrics({ userId, ...answer }))
    } catch (error) {
      AppLogger.d(`Failed to send the reason: ${error}`)
    }
  }
}
