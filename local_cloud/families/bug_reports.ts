import { type Family, ok, ownState, Refusal } from '../family'

/** The bug reports that were received, each as the unparsed body of its request, a multipart form. */
const reports = ownState((): string[] => [])

export default {
  'POST /prod/bugreport': call => {
    if (!call.headers['x-api-key']) throw new Refusal(403, 'Forbidden')
    reports(call).push(String(call.body))
    return ok({ message: 'Thank you', timestamp: new Date().toISOString() })
  },
  'GET /control/bug-reports': call => ok(reports(call)),
} satisfies Family
