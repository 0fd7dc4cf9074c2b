import { type Family, Refusal } from '../family'

const regions: Readonly<Record<string, string>> = { us: 'the United States', eu: 'the European Union' }

const page = (region: string) => `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Terms</title>
<style>
  :root { color-scheme: dark; font: 16px/1.5 system-ui, sans-serif; }
  body { margin: 0; padding: 16px; background: #1b1b1f; color: #eee; }
</style>
<h1>Terms for ${region}</h1>
<p>Plans go on until you end them. You can pause or end one at any time; it runs until what you have paid for is over.</p>
<p>These are the terms of a cloud on your own machine. Nothing here is charged.</p>
</html>
`

/** The terms that users accept before they pay. */
export default {
  'GET /terms/:region': ({ values }) => {
    const region = regions[values.region ?? '']
    if (!region) throw new Refusal(404, 'NotFound')
    return { status: 200, headers: { 'Content-Type': 'text/html; charset=utf-8' }, body: Buffer.from(page(region)) }
  },
} satisfies Family
