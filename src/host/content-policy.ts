import { createHash } from 'node:crypto';

const view = {
  'default-src': "'self'",
  'script-src': "'self' 'wasm-unsafe-eval'",
  'style-src': "'self' 'unsafe-inline'",
  'img-src': "'self' data: blob: https: http:",
  'media-src': "'self' data: blob: https:",
  'font-src': "'self' data: blob: https:",
  'connect-src': "'self' data: blob: https:",
  'worker-src': "'self' blob:",
  'frame-src': "'self' blob: https: http:",
  'object-src': "'none'",
  'base-uri': "'none'",
  'form-action': "'self'",
  'frame-ancestors': "'self' http://loomwork.localhost",
};

const policies = {
  shell: {
    'default-src': "'none'",
    'script-src': "'self'",
    'style-src': "'self' 'unsafe-inline'",
    'img-src': "'self'",
    'font-src': "'self'",
    'worker-src': "'self'",
    'frame-src': 'http://*.loomwork.localhost',
    'form-action': "'none'",
    'frame-ancestors': "'none'",
  },
  view,
  /** Its page hears live messages. */
  message: { ...view, 'connect-src': `${view['connect-src']} wss: ws://127.0.0.1:* ws://localhost:*` },
};

/**
 * Scripts that stand in the built page itself, such as its import map. Files that Git has fetched on Windows may have its
 * line ends; the browser reads each as a line feed before it compares.
 */
const inlineScripts = (page: string) =>
  [...page.replaceAll(/\r\n?/g, '\n').matchAll(/<script(?![^>]*\ssrc=)[^>]*>([^]*?)<\/script>/gi)].map(
    ([, script]) => `'sha256-${createHash('sha256').update(script).digest('base64')}'`,
  );

export const contentPolicy = (kind: keyof typeof policies, page: string): string =>
  Object.entries(policies[kind])
    .map(([name, sources]) => [name, sources, ...(name === 'script-src' ? inlineScripts(page) : [])].join(' '))
    .join('; ');
