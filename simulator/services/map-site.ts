/*
 * Serves a small page of three drawn maps and the pictures themselves. The page is meant for a
 * frame: clicking maps toggles them, and the button posts the addresses of all chosen ones to the
 * parent window in one message. Pictures are computed from the seed in their path, so nothing is
 * stored.
 */
import { Reply, type ServiceSimulator } from './server';

const town = (seed: number) => {
  // The remainder keeps both ends within the 200 units of the picture: seed 1 and `at` 6 give 222
  // and 366, so 22 and 166.
  const street = (at: number) => `M${(at * 37 * seed) % 200} 0L${(at * 61 * seed) % 200} 200`;
  // Counting starts at 1, as 0 would draw the same left edge for any seed.
  const paths = Array.from({ length: 8 }, (_, at) => `<path d="${street(at + 1)}"/>`).join('');
  return `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="200" fill="none" stroke="#1d2129">${paths}</svg>`;
};

const page = (address: string) => `<!doctype html><meta charset="utf-8"><title>Maps</title>
<style>body { font: 14px system-ui; padding: 24px } button { margin-right: 16px; border: 1px solid #ccc; background: #fff }
  button.chosen { outline: 3px solid #3b77f6 } .main { padding: 8px 16px }</style>
<h1>Stand-in for the map site</h1>
<p>${[1, 2, 3].map(seed => `<button class="map" value="${seed}"><img src="/maps/${seed}.svg" alt="Map ${seed}"></button>`).join('')}</p>
<button class="main">Use in the drawing</button>
<script>
  for (const map of document.querySelectorAll('.map')) map.onclick = () => map.classList.toggle('chosen');
  document.querySelector('.main').onclick = () => {
    const displays = [...document.querySelectorAll('.chosen')].map(({ value }) => ({ url: '${address}/maps/' + value + '.svg?key=a.b' }));
    parent.postMessage({ action: 'webCommandBatchOpenImage', payload: { displays } }, '*');
  };
</script>`;

/** Plays the site on which maps are made into pictures for a drawing. */
export const offerMaps = (simulator: ServiceSimulator): void => {
  simulator
    .offer(address => ({ site: { mapDesigner: `${address}/maps` } }))
    .on('GET', '/efficacy/v1/data/type/kvx_ext_application/items', () => [{ code: 'BRENNIC' }])
    .on('GET', '/maps', () => new Reply(page(simulator.address), 'text/html'))
    .on('GET', '/maps/:seed.svg', (_, { seed }) => new Reply(town(Number(seed)), 'image/svg+xml'));
};
