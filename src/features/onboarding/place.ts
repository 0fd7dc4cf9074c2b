import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { hasValidLocation } from '../../models/location_coordinates'

/** Whether somebody has said where a device is. */
export const isPlaced = ({ lat, lon }: Pick<AppCameraModel, 'lat' | 'lon'>): boolean => hasValidLocation({ lat, lon })
