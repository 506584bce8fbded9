/*
 * Builds two HTML pages, one for choosing a material and one for describing a user's own, both
 * meant to stand in a frame of the application. The first posts the chosen id together with the
 * machine to the parent; clicks beside a button give no id and are ignored. The second sends its
 * form as JSON with the login from `localStorage`, shows the service's message if that fails, and
 * otherwise posts that the list has changed.
 */
import type { Material } from '../../src/protocol/materials';
import { asScript, asText } from './html';

/**
 * Escaped here, so that the pages can put the result straight into their HTML: `Oak & ash` becomes
 * `Oak &#38; ash`.
 */
const nameOf = ({ name }: Material) => asText((name as { en: string }).en);
/**
 * The first picture stands for the material, so `images` must hold at least one.
 */
const pictureOf = ({ images }: Material) => asText((images as string[])[0]);

/**
 * Content and script go in as they are, so whoever calls must have escaped the values in them with
 * `asText` or `asScript`. `tell` stands before the script, which may therefore use it at once.
 */
const frame = (content: string, script: string) => `<!doctype html><meta charset="utf-8"><title>Materials</title>
<style>
  body { margin: 0; padding: 32px 40px; font: 14px/1.5 system-ui, sans-serif; color: #1a1a1e; background: #fff; }
  h1 { margin: 0 0 4px; font-size: 22px; } p { margin: 0 0 24px; color: #545458; }
  ul { display: grid; grid-template-columns: repeat(auto-fill, 160px); gap: 24px; margin: 0; padding: 0; list-style: none; }
  img { width: 160px; height: 160px; border-radius: 4px; } b { display: block; margin: 4px 0 8px; font-weight: 500; }
  button, input, select { height: 32px; padding: 0 12px; font: inherit; border: 1px solid #d9d9de; border-radius: 2px; background: #fff; }
  button { cursor: pointer; } .main { border: 0; background: #28be44; } label { display: block; margin-bottom: 16px; }
  input, select { display: block; box-sizing: border-box; width: 320px; margin-top: 4px; } [role=alert] { color: #c62828; }
</style>${content}<script>
  // Only the application's own pages show these.
  const tell = message => parent.postMessage(message, '*');
  ${script}
</script>`;

/** Lets one choose materials for a machine. */
export const searchPage = (device: string, materials: Material[]) =>
  frame(
    `<h1>Materials</h1><p>Stand-in for the maker’s material site</p><ul>${materials
      .map(
        material => `<li><img src="${pictureOf(material)}" alt=""><b>${nameOf(material)}</b>
          <button data-id="${asText(material.id)}">Use in Loomwork</button></li>`,
      )
      .join('')}</ul>`,
    `document.querySelector('ul').onclick = ({ target }) => {
      const materialId = Number(target.dataset.id);
      if (materialId) tell({ action: 'webCommandSelectMaterial', payload: { deviceProductId: ${asScript(device)}, materialId } });
    };`,
  );

/** Lets a user describe a material of their own; who that is tells the last login. */
export const addPage = (materials: Material[]) =>
  frame(
    `<h1>Your own material</h1><p>Stand-in for the maker’s material site</p>
<form>
  <label>Name<input name="name" required></label>
  <label>Thickness (mm)<input name="thickness" type="number" step="0.1" min="0" value="3"></label>
  <label>Behaves like<select name="like">${materials
    .map(material => `<option value="${asText(material.id)}">${nameOf(material)}</option>`)
    .join('')}</select></label>
  <label>Speed (%)<input name="speed" type="number" min="1" value="100"></label>
  <p role="alert"></p><button class="main">Save</button>
</form>`,
    `document.querySelector('form').onsubmit = async event => {
      event.preventDefault();
      const answer = await fetch('/v2/kvx/my/materials', {
        method: 'POST',
        headers: { 'content-type': 'application/json', utoken: localStorage.getItem('ut') ?? '' },
        body: JSON.stringify(Object.fromEntries(new FormData(event.target))),
      }).then(reply => reply.json()).catch(() => ({ code: -1, msg: 'The service does not answer.' }));
      document.querySelector('[role=alert]').textContent = answer.code === 0 ? '' : answer.msg;
      if (answer.code === 0) tell({ action: 'update-custom-material-list' });
    };`,
  );
