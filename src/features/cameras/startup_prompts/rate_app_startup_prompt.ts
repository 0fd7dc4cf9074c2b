import type { StartupPrompt } from '../../../domain/home/startup_prompt'
import { RateAppBloc } from './rate_app_bloc'

export const startupPrompt: StartupPrompt = { place: 'question', find: get => get(RateAppBloc).findIfDue() }
