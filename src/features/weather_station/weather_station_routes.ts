import { route } from '../../kernel/route'
import type { AppCameraModel } from '../../models/camera/app_camera_model'

export const rwsDetailsRoute = route<AppCameraModel>('/rws_details_page', () => import('./rws_details_page'))
