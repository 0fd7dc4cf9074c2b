import type { EntryStep } from '../../../domain/home/entry_step'
import { RateAppBloc } from './rate_app_bloc'

export const entryStep: EntryStep = { place: 'question', find: get => get(RateAppBloc).findIfDue() }
