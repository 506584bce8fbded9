/*
 * Builds the HTML pages by which a user signs in and other pages learn of it. The pages are
 * strings wrapped in one frame, which adds the styles and a browser script with the helper
 * `target`. Sign-in and settings both put the token into localStorage under `ut` and post a
 * message to the parent window, addressed to the origin in the `redirect` query parameter. Values
 * from outside go through `asScript` when they land in a script and through `asText` when they
 * land in markup.
 */
import { asScript, asText } from './html';

/**
 * The content stands before the script element, so the form is already parsed when the script
 * looks for it. The given script follows `target` and can call it.
 */
const frame = (content: string, script = '') => `<!doctype html><meta charset="utf-8"><title>Account</title>
<style>
  body { margin: 0; padding: 40px 32px; font: 14px/1.5 system-ui, sans-serif; color: #1d2129; background: #fff; }
  h1 { margin: 0 0 4px; font-size: 22px; } p { margin: 0 0 24px; color: #6b7280; }
  label { display: block; margin-bottom: 16px; } small { color: #6b7280; }
  input { box-sizing: border-box; width: 100%; height: 40px; margin-top: 4px; padding: 0 12px; font: inherit;
    border: 1px solid #d5d8de; border-radius: 8px; }
  button { width: 100%; height: 40px; margin-top: 8px; font: inherit; border: 0; border-radius: 8px; cursor: pointer; }
  .main { color: #fff; background: #1d2129; } #error { min-height: 21px; margin: 0; color: #c62828; }
</style>${content}<script>
  // Only the page that shows this one hears of the user.
  const target = () => new URL(new URLSearchParams(location.search).get('redirect') ?? location.href).origin;
  ${script}
</script>`;

/**
 * The value of the pressed button picks the route, so "register" posts to /user/register. An
 * unreachable service or a reply that is not JSON becomes code -1, which shows a message and keeps
 * the form open.
 */
export const loginPage = frame(
  `<h1>Sign in</h1><p>Stand-in for the account service</p>
<form>
  <label>E-mail<input name="email" type="email" autocomplete="username" required autofocus></label>
  <label>Password<input name="password" type="password" autocomplete="current-password" required></label>
  <p id="error" role="alert"></p>
  <button class="main" value="login">Sign in</button>
  <button value="register">Create an account</button>
</form>`,
  `document.querySelector('form').onsubmit = async event => {
    event.preventDefault();
    const type = event.submitter?.value ?? 'login';
    const answer = await fetch('/user/' + type, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(Object.fromEntries(new FormData(event.target))),
    }).then(reply => reply.json()).catch(() => ({ code: -1, msg: 'The service does not answer.' }));
    document.querySelector('#error').textContent = answer.code === 0 ? '' : answer.msg;
    if (answer.code !== 0) return;
    // The material site asks with it.
    localStorage.setItem('ut', answer.data.token);
    parent.postMessage({ source: 'tenvik-passport', payload: { type, token: answer.data.token } }, target());
  };`,
);

/** Tells the application whose token it has. The maker's other sites know the user from then on. */
export const settingsPage = (answer: { ut: string; [field: string]: unknown }) =>
  frame(
    '',
    `const answer = ${asScript(answer)}; localStorage.setItem('ut', answer.ut); parent.postMessage(answer, target());`,
  );

export const profilePage = (user?: { userName: string; email: string }) =>
  frame(user ? `<h1>${asText(user.userName)}</h1><p>${asText(user.email)}</p>` : '<h1>Nobody is signed in</h1>');

/** Hands the login over to another page, which must be one of ours. */
export const authPage = (address: string) =>
  frame(
    '',
    `const next = new URL(${asScript(address)}, location.href); if (next.origin === location.origin) location.replace(next);`,
  );
