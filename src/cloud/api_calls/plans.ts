/*
 * Loads the current plans of devices, as summaries or with all details. The two list requests have
 * the same path and query and differ only in the schema that reads the response, so a change to
 * one query probably belongs in the other too.
 */
import { CameraPlanModel, CameraPlanSummaryModel } from '../../models/camera/camera_plan_model'
import { createListResponseSchema } from '../../models/json_schemas'
import { buildApiPath, defineApiCall } from '../api_call'

/** Current plans of devices. `includeReactivations` adds paused ones. */
export const getCamerasPlan = (ids: readonly string[], includeReactivations?: boolean) =>
  defineApiCall('GET', '/api/v4/subscription-management/camera-subscriptions', {
    query: { 'physicalDeviceIdentifiers[]': ids, includeReactivations },
    responseSchema: createListResponseSchema(CameraPlanSummaryModel, 'plan'),
  })

/**
 * The response is a single plan, not a list. `includeReactivations` is required here, so the
 * caller has to decide about paused plans.
 */
export const getCameraPlanById = (id: string, includeReactivations: boolean) =>
  defineApiCall('GET', buildApiPath`/api/v4/subscription-management/camera-subscriptions/${id}`, {
    query: { includeReactivations },
    responseSchema: CameraPlanModel,
  })

/** Like `getCamerasPlan`, with all details. */
export const getCameraPlans = (ids: readonly string[], includeReactivations: boolean) =>
  defineApiCall('GET', '/api/v4/subscription-management/camera-subscriptions', {
    query: { 'physicalDeviceIdentifiers[]': ids, includeReactivations },
    responseSchema: createListResponseSchema(CameraPlanModel, 'plan'),
  })
