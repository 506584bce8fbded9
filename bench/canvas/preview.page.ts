/*
 * Times one of two viewers from fetching a job to drawing it, and notes the longest task that held
 * the page meanwhile. `window.measure` picks the viewer by name and makes the address absolute
 * before handing it over. Ours is finished when its scene answers, the peer when a pixel can be
 * read back.
 */
import { init } from 'gcode-preview';
import { SceneClient } from '@/pages/preview/viewer/scene-client';

// A job from its address until its picture stands on the screen.

const viewers = {
  ours: async (url: string) => {
    const scene = new SceneClient(document.body, () => {});
    await scene.ask('renderFiles', { sources: [url] });
  },
  peer: async (url: string) => {
    const canvas = document.body.appendChild(document.createElement('canvas'));
    Object.assign(canvas, { width: innerWidth, height: innerHeight });
    const preview = init({ canvas, renderTravel: true });
    // It would go on drawing the same picture.
    cancelAnimationFrame((preview as unknown as { animationFrameId: number }).animationFrameId);
    preview.processGCode(await (await fetch(url)).text());
    const gl = preview.renderer.getContext();
    // Reading a pixel makes the browser wait for the drawing, which otherwise might still be
    // queued.
    gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4));
  },
};

document.body.style.height = '100vh';
Object.assign(window, {
  measure: async (name: keyof typeof viewers, url: string) => {
    // Stays 0 if no task reaches 50 ms, as the browser reports no shorter ones.
    let longest = 0;
    new PerformanceObserver(list => {
      for (const { duration } of list.getEntries()) longest = Math.max(longest, duration);
    }).observe({ type: 'longtask' });
    await new Promise(done => requestAnimationFrame(done));
    const start = performance.now();
    await viewers[name](new URL(url, location.href).href);
    const seconds = (performance.now() - start) / 1000;
    // The observer hears of long tasks later, so the last ones get time to arrive.
    await new Promise(done => setTimeout(done, 300));
    return { seconds, longest };
  },
});
