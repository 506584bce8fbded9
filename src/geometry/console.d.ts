// The one thing of pages and Node.js alike that pure code uses; it merges with the full declarations of both.
interface Console {
  log(...data: any[]): void;
  warn(...data: any[]): void;
  error(...data: any[]): void;
}
declare var console: Console;
