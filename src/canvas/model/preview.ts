const escape = (text: string) => text.replace(/[&<>"']/g, character => `&#${character.charCodeAt(0)};`);

/** Logs a link to a page that shows a picture and offers it for download. Nothing in the page can run. */
function logPreviewLink(html: string, blob: Blob, title = 'preview'): void {
  const page = `<!doctype html>
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src blob: data:; style-src 'unsafe-inline'">
<style>body { padding: 0 } img { max-width: 100vw; max-height: 100vh; outline: 1px solid #999 }</style>
<a style="position: fixed; right: 8px; top: 8px" href="${URL.createObjectURL(blob)}" download="${escape(title)}">Download</a>
${html}`;
  console.log('Preview Link: %o', URL.createObjectURL(new Blob([page], { type: 'text/html' })));
}

export function previewCanvasInConsole(canvas: HTMLCanvasElement, title?: string): void {
  canvas.toBlob(blob => {
    if (blob) logPreviewLink(`<img src="${URL.createObjectURL(blob)}">`, blob, title);
  });
}
