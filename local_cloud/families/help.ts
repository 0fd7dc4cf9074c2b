import type { Family } from '../family'

const answers = [
  [
    'My camera sends no photos',
    'Look at its card first: it shows the last sync. Then check the battery, memory card and plan.',
  ],
  ['How do I share a camera?', 'Open its card, tap “Share” and enter an email address. You choose what they can do.'],
  ['What does “quick connect” cost?', 'Nothing but battery: the camera listens all the time.'],
  ['Can I pause a plan?', 'Yes. Open “Plans”, pick the camera and tap “Pause”.'],
] as const

const page = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Help</title>
<style>
  :root { color-scheme: dark; font: 16px/1.5 system-ui, sans-serif; }
  body { max-width: 608px; margin: auto; padding: 16px; background: #1b1b1f; color: #eee; }
  h2 { margin: 24px 0 4px; font-size: 1rem; }
  p { margin: 0; }
</style>
<h1>How can we help?</h1>
${answers.map(([question, answer]) => `<h2>${question}</h2>\n<p>${answer}</p>`).join('\n')}
</html>
`

/** The vendor's help center. */
export default {
  'GET /hc/en-us': () => ({
    status: 200,
    headers: { 'Content-Type': 'text/html; charset=utf-8' },
    body: Buffer.from(page),
  }),
} satisfies Family
