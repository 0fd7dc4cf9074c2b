/**
 * Returns the page where users enter a payment card. In an iframe, it exchanges messages with the page at `appUrl`, and
 * with no other. In the native app, it reads the access token from local storage and reports the result by opening a
 * special URL.
 */
export const createCardForm = (appUrl: string): string => `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Card details</title>
<style>
  :root { color-scheme: dark; font: 16px/1.5 system-ui, sans-serif; }
  body { margin: 0; padding: 16px; background: #1b1b1f; color: #eee; }
  label { display: block; margin-bottom: 16px; color: #c3c2cd; }
  input { display: block; box-sizing: border-box; width: 100%; height: 56px; margin-top: 4px; padding: 0 16px;
    border: 1px solid #7b7c81; border-radius: 8px; background: none; color: #eee; font: inherit; }
  .pair { display: flex; gap: 16px; } .pair label { flex: 1; }
  button { width: 100%; min-height: 48px; margin-top: 8px; border: 0; border-radius: 24px; font: inherit; }
  #save { background: #eee; color: #1b1b1f; } .cancel { background: none; color: #eee; }
</style>
<form id="card" hidden>
  <label>Card number<input id="number" inputmode="numeric" autocomplete="cc-number" required></label>
  <div class="pair">
    <label>Expires<input id="expires" inputmode="numeric" autocomplete="cc-exp" placeholder="MM/YY" required></label>
    <label>CVC<input id="cvc" inputmode="numeric" autocomplete="cc-csc" required></label>
  </div>
  <button id="save">Save card</button>
  <button type="button" class="cancel">Cancel</button>
</form>
<form id="bank" hidden>
  <p>Your bank wants to know that it’s you.</p>
  <button>It’s me</button>
  <button type="button" class="cancel">Cancel</button>
</form>
<script>
  const appOrigin = ${JSON.stringify(new URL(appUrl).origin)}
  const isFramed = window.top !== window
  const tell = outcome => {
    if (isFramed) parent.postMessage({ cardForm: outcome }, appOrigin)
    else if (outcome !== 'ready') location.href = 'pgvapps-add-card-' + outcome + '://'
  }
  let entries = {}
  const begin = given => {
    entries = given
    document.getElementById(location.hash ? 'bank' : 'card').hidden = false
  }
  const save = async (number, expires) => {
    const answer = await fetch('/card-form/cards', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Authorization: 'Bearer ' + entries.accessToken },
      body: JSON.stringify({ number, expires, replaces: entries.cardId }),
    })
    tell(answer.ok ? 'success' : 'error')
  }
  document.getElementById('card').onsubmit = event => {
    event.preventDefault()
    const number = document.getElementById('number').value.replace(/\\s/g, '')
    const expires = document.getElementById('expires').value
    // Simulates a confirmation on the bank's page.
    if (number.endsWith('0005')) location.href = '?bank#' + number + ' ' + expires
    else save(number, expires)
  }
  document.getElementById('bank').onsubmit = event => {
    event.preventDefault()
    save(...decodeURIComponent(location.hash.slice(1)).split(' '))
  }
  for (const button of document.querySelectorAll('.cancel')) button.onclick = () => tell('cancel')
  if (isFramed) {
    addEventListener('message', ({ origin, data }) => {
      if (origin === appOrigin && data.cardFormEntries) begin(data.cardFormEntries)
    })
    tell('ready')
  } else begin(Object.fromEntries(['accessToken', 'cardId', 'userId'].map(key => [key, localStorage.getItem(key)])))
</script>
</html>
`
